// The app with hot reload. Served from a port of its own, it dials the local gateway on port 8787.
import { createServer } from "vite";

const server = await createServer();
await server.listen();
// The gateway tells the user where to go, which is not its own port here: that serves the last build, if there is one.
process.env.DEV_SERVER_URL = server.resolvedUrls?.local[0];
await import("../dev/gateway/main");
