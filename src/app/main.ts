// The page's entry. It stays tiny: the app follows as a module of its own, after the boot watchdog is listening.
import { applySkin, loadStoredSkin } from "../core/appearance/skin";

applySkin(loadStoredSkin());
const { startApp } = await import("./start-app");
startApp();
