/// <reference types="vite/client" />

/** The build settings; each is the empty text when it was not given. */
interface ImportMetaEnv {
  readonly CLIENT_VERSION: string;
  readonly GATEWAY_URL: string;
  readonly PUBLIC_BASE_URL: string;
  readonly MEET_URL: string;
  readonly TRANSLATOR_URL: string;
}
