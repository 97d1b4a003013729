/*
 * Starts the gateway as a local process. It takes the port, attaches the gateway to that server,
 * fills an empty database with demo people, prints how to sign in, and closes the gateway on the
 * first SIGINT or SIGTERM before the process exits.
 */
import { fileURLToPath } from "node:url";
import { DEMO_PEOPLE, seedDemo } from "./demo/demo";
import { createSeeder } from "./demo/seeder";
import { attachGateway, listenOnLoopback } from "./gateway";

// The client dials this port from any page that is served on a port of its own.
const DEFAULT_PORT = 8787;

const fromRoot = (path: string) => fileURLToPath(new URL(`../../${path}`, import.meta.url));

const port = Number(process.env.GATEWAY_PORT ?? DEFAULT_PORT);
const dataDir = process.env.GATEWAY_DATA_DIR ?? fromRoot(".data");
const demoPassword = process.env.DEMO_PASSWORD ?? "tolvira";

/**
 * The port is bound before `attachGateway` is given the data folder, so a second start on a busy
 * port ends here and never gets that far.
 */
const { server } = await listenOnLoopback(port).catch((error: NodeJS.ErrnoException) => {
  if (error.code !== "EADDRINUSE") throw error;
  console.error(`Port ${port} is in use, perhaps by another gateway. Stop that program and start again.`);
  process.exit(1);
});
const gateway = attachGateway(server, { dataDir, siteDir: fromRoot("dist") });

/**
 * Read once, before the seeding, because the answer is needed again below to choose the printed
 * hint.
 */
const isFirstStart = gateway.hub.db.users.size === 0;
if (isFirstStart) {
  await seedDemo(createSeeder(gateway.hub, demoPassword));
  gateway.save();
}

const siteUrl = process.env.DEV_SERVER_URL ?? `http://127.0.0.1:${port}`;
console.log(`\nTolvira is running at ${siteUrl}\n\nDemo accounts:`);
for (const { id, handle, name } of Object.values(DEMO_PEOPLE)) console.log(`  ${id}  ${handle.padEnd(8)} ${name}`);
console.log(`\nTheir password is ${process.env.DEMO_PASSWORD ? "the value of DEMO_PASSWORD" : `"${demoPassword}"`}.`);
if (!isFirstStart) console.log("If that setting has changed since the first start, the old password still holds.");
console.log(`The data is kept in ${dataDir}; delete that folder to start afresh.\n`);

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.once(signal, () => void gateway.close().then(() => process.exit()));
}
