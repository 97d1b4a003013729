/*
 * Builds two groups of named faults that strike the sockets, tabs, storage or transfers of three
 * seats while these talk through the shared conversation. Many faults first jam a user's socket,
 * then hand the breaking step to `outage`, which takes a new sign-in as the proof of recovery.
 * Dice are thrown when a fault runs, so the order of the faults decides whom each one hits.
 */
import { expect } from "@playwright/test";
import type { User } from "../../../dev/gateway/data/records";
import { changeNetwork } from "../device/network";
import { fillStorage } from "../device/storage";
import { setTabHidden } from "../device/visibility";
import type { Dice } from "../dice";
import type { TestGateway } from "../test-gateway";
import type { Conversation } from "./conversation";
import { isLeader, RECOVERY_MS, type Seat, takeSeat, whenOnline } from "./seat";

interface Stage {
  gateway: TestGateway;
  dice: Dice;
  conversation: Conversation;
  /** Two tabs of one user. */
  twins: [Seat, Seat];
  single: Seat;
}

const DIRECTIONS = ["requests", "replies"] as const;
/** The client believes in a silent network for 45 seconds, and then notices within another five. */
const DEAD_ROUTE_MS = 50_000;

/** The faults by name. Each strikes while messages are on their way, and ends with everybody online again. */
export function createFaults({ gateway, dice, conversation, twins, single }: Stage) {
  const { talk, expectArrived, sendFile } = conversation;
  const seats = [...twins, single];
  // Takes two throws each time: the single tab comes up in half of the cases, each twin in a
  // quarter.
  const anySeat = () => dice.either(dice.either(...twins), single);
  const seatsOf = (user: User) => seats.filter((seat) => seat.user === user);
  // Asks only the first twin; if that one does not lead, the second is taken to be the leader.
  const findLeader = async () => ((await isLeader(twins[0])) ? twins[0] : twins[1]);

  /** Runs something that ends the user's socket. The peer writes meanwhile. */
  async function outage({ user, peer }: Seat, strike: () => unknown, timeout = RECOVERY_MS): Promise<void> {
    // The leading tab asks for the boards after every sign-in.
    const signIns = () => gateway.received("board_list", user).length;
    // Counted before the strike, or a quick reconnection would already be in the number: after 3
    // requests, the poll waits for a fourth.
    const before = signIns();
    await Promise.all([strike(), talk(seatsOf(peer))]);
    await expect.poll(signIns, { timeout, intervals: [100] }).toBeGreaterThan(before);
    await Promise.all(seats.map(whenOnline));
  }

  const changeNetworks = () => Promise.all(seats.map(({ page }) => changeNetwork(page)));

  const drop = (seat: Seat) => outage(seat, () => gateway.dropSockets(seat.user));

  /** Leaves messages of everybody unanswered on the user's socket: either they or their answers never arrive. */
  async function jam({ user }: Seat, direction = dice.either(...DIRECTIONS)) {
    // Nothing here lifts the jam, so each caller goes on to end the socket through `outage`.
    gateway.jam(user, direction);
    await talk(seats);
  }

  async function jamAndDrop(seat: Seat, direction?: (typeof DIRECTIONS)[number]): Promise<void> {
    await jam(seat, direction);
    await drop(seat);
  }

  /** The leading tab is the last to go, or another would take the lead and send in its place. */
  async function hideTabs(user: User): Promise<void> {
    // The leader is always one of the twins. For the single tab's user the loop therefore hides
    // the only tab, and the last line does nothing.
    const leader = await findLeader();
    for (const seat of seatsOf(user)) if (seat !== leader) await setTabHidden(seat.page, true);
    if (leader.user === user) await setTabHidden(leader.page, true);
  }

  const showTabs = (user: User) => Promise.all(seatsOf(user).map(({ page }) => setTabHidden(page, false)));

  async function jamAndReload(seat: Seat): Promise<void> {
    await jam(seat);
    await outage(seat, async () => {
      // Read before the reload, which wipes the page's globals. Reloading a tab that does not lead
      // need not end the user's socket, so the gateway drops it to bring about the sign-in that
      // `outage` waits for.
      const wasLeader = await isLeader(seat);
      await seat.page.reload();
      if (!wasLeader) gateway.dropSockets(seat.user);
      await takeSeat(seat);
    });
  }

  const quick = {
    async "the socket drops in the middle of talking"() {
      const seat = anySeat();
      const speakers = seatsOf(seat.user);
      await talk(speakers.slice(0, 1));
      await Promise.all([talk(speakers.slice(1)), drop(seat)]);
    },

    "messages are lost with the socket": () => jamAndDrop(anySeat(), "requests"),

    "answers are lost with the socket": () => jamAndDrop(anySeat(), "replies"),

    async "acknowledgements go missing on a socket that lives on"() {
      const seat = anySeat();
      // Only this type of reply is held back, and only for the first round. The second round is
      // answered on the same socket while the first still lacks its acknowledgements.
      const stop = gateway.jam(seat.user, "replies", "message_delivered");
      await talk(seats);
      stop();
      await talk(seats);
      await drop(seat);
    },

    "a page reloads": () => jamAndReload(anySeat()),

    async "the leading tab closes"() {
      const leader = await findLeader();
      const context = leader.page.context();
      await jam(leader);
      await outage(leader, async () => {
        await leader.page.close();
        // The seat itself is changed, so everything that holds it uses the new page. The
        // conversation keeps its marks by page, so this one starts an order of its own.
        leader.page = await context.newPage();
        await leader.page.goto("/");
        await takeSeat(leader);
      });
    },

    async "the leading tab is hidden"() {
      const leader = await findLeader();
      await jam(leader);
      await outage(leader, () => setTabHidden(leader.page, true));
      await setTabHidden(leader.page, false);
    },

    async "a user looks away"() {
      const seat = anySeat();
      await jam(seat);
      await outage(seat, async () => {
        await hideTabs(seat.user);
        await showTabs(seat.user);
      });
    },

    async "messages arrive after their sockets were closed"() {
      // The messages are typed into a silent network and let in only once the tabs are hidden.
      // They must arrive before any tab is shown again.
      const letIn = gateway.goSilent();
      const marks = await talk(seats);
      const hidden = [twins[0], single];
      await Promise.all(hidden.map(({ user }) => hideTabs(user)));
      letIn();
      await expectArrived(marks);
      await Promise.all(hidden.map((seat) => outage(seat, () => showTabs(seat.user))));
    },

    async "the network blinks"() {
      const letIn = gateway.goSilent();
      const marks = await talk(seats);
      await changeNetworks();
      // Marks from both sides of the change are checked together; no new sign-in is demanded here.
      marks.push(...(await talk(seats)));
      letIn();
      await expectArrived(marks);
    },

    async "the storage fills"() {
      const seat = anySeat();
      const free = await fillStorage(seat.page);
      await jamAndDrop(seat);
      await jamAndReload(seat);
      // The ballast outlives the reload, so the storage stays full through both faults until this
      // call.
      await free();
    },

    async "a file's transfer is cut"() {
      gateway.cutUpload();
      gateway.cutDownload();
      const sender = anySeat();
      // The sender is left out of the talking, as it has to stay with its upload.
      await Promise.all([sendFile(sender), talk(seats.filter((seat) => seat !== sender))]);
    },
  };

  const slow = {
    async "everybody changes to another network"() {
      gateway.goSilent();
      await talk(seats);
      // Both outages run the change on all seats, so each tab goes through it twice, while each
      // outage waits for its own user's sign-in.
      await Promise.all([twins[0], single].map((seat) => outage(seat, changeNetworks)));
    },

    async "the route dies without a word"() {
      const cutOff = [twins[0], single];
      for (const { user } of cutOff) for (const direction of DIRECTIONS) gateway.jam(user, direction);
      await talk(seats);
      // The strike is empty because the jam is already in place: the client has to notice by
      // itself, within 50 + 60 = 110 seconds.
      await Promise.all(cutOff.map((seat) => outage(seat, () => {}, DEAD_ROUTE_MS + RECOVERY_MS)));
    },
  };

  return { quick, slow };
}
