// Loaded before all else, so even the oldest Node must be able to read it.
const oldest = require("../package.json").engines.node.replace(">=", "");

if (process.versions.node.localeCompare(oldest, "en", { numeric: true }) < 0) {
  console.error(`Tolvira needs Node ${oldest} or newer, and this is Node ${process.versions.node}.`);
  process.exit(1);
}
