let wasHeardOffline = false;

/** Some browsers go on saying so after a sleep, or beside a VPN. Once the server is heard all the same, it doesn't count. */
export function isOffline(): boolean {
  return navigator.onLine === false && !wasHeardOffline;
}

/** Called for every frame of the server, in every tab. */
export function noteServerHeard(): void {
  wasHeardOffline = navigator.onLine === false;
}
