// The app with hot reload. Served from a port of its own, it dials the local gateway on port 8787.
import { createServer } from "vite";

await import("../dev/gateway/main");
const server = await createServer();
await server.listen();
server.printUrls();
