// The build writes both at the top of the bundled script; see scripts/build_pwa.

declare const BUILD_ID: string;
/** The app shell of this build, as addresses relative to the worker. */
declare const PRECACHE_URLS: readonly string[];
