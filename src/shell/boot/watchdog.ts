// The entry of boot.js. It is bundled apart from the app, so that it runs when the app cannot.
import { watchBoot } from "./watch-boot";

watchBoot();
