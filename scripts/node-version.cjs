// Loaded before all else, so even the oldest Node must be able to read it.
const OLDEST_MINOR = { 20: 19, 22: 12 };
const [major, minor] = process.versions.node.split(".").map(Number);

if (major < 23 && !(minor >= OLDEST_MINOR[major])) {
  console.error(`Tolvira needs Node 20.19, 22.12 or newer, and this is Node ${process.versions.node}.`);
  process.exit(1);
}
