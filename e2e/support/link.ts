import type { AddressInfo } from "node:net";
import { connect, createServer, type Socket } from "node:net";
import { Transform } from "node:stream";
import { sleep } from "../../src/core/async/sleep";

/**
 * "told" breaks the connections at both ends and refuses new ones. In a "silent" outage nothing moves, and the same
 * connections go on after it. In a "moved" one only the server hears of the break; the device finds out when it is over.
 */
export const OUTAGES = ["told", "silent", "moved"] as const;
export type Outage = (typeof OUTAGES)[number];

const KIB = 1024;

/** The network between the browser and the gateway's port. It is slow in both directions, and can fail amid a request. */
export async function openLink(gatewayPort: number) {
  let bytesPerMs = Infinity;
  let outage: Outage | null = null;
  let restored = Promise.resolve();
  const devices = new Set<Socket>();
  const gateways = new Set<Socket>();

  const carry = () =>
    new Transform({
      async transform(bytes: Buffer, _encoding, passOn) {
        await sleep(bytes.length / bytesPerMs);
        await restored;
        passOn(null, bytes);
      },
    });

  function join(device: Socket): void {
    if (outage === "told") return void device.resetAndDestroy();
    const gateway = connect(gatewayPort, "127.0.0.1");
    devices.add(device);
    gateways.add(gateway);
    device.pipe(carry()).pipe(gateway).pipe(carry()).pipe(device);
    for (const end of [device, gateway]) end.on("error", () => {});
    device.on("close", () => devices.delete(device) && gateway.destroy());
    // After a clean end, the last bytes are still on their way.
    gateway.on("close", (isBroken) => gateways.delete(gateway) && isBroken && outage !== "moved" && device.destroy());
  }

  const relay = createServer(join);
  await new Promise<void>((resolve) => void relay.listen(0, "127.0.0.1", resolve));

  function cut(ends: Set<Socket>): void {
    for (const end of ends) end.resetAndDestroy();
  }

  return {
    port: (relay.address() as AddressInfo).port,
    slowDown(kibPerSecond: number): void {
      bytesPerMs = (kibPerSecond * KIB) / 1000;
    },
    async fail(kind: Outage, ms: number): Promise<void> {
      outage = kind;
      restored = sleep(ms);
      const doomed = new Set(devices);
      if (kind !== "silent") cut(gateways);
      if (kind === "told") cut(devices);
      await restored;
      outage = null;
      if (kind === "moved") cut(doomed);
    },
    close(): void {
      relay.close();
      cut(devices);
      cut(gateways);
    },
  };
}

export type Link = Awaited<ReturnType<typeof openLink>>;
