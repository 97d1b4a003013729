export interface InstallPromptEvent extends Event {
  prompt: () => Promise<unknown>;
  userChoice: Promise<{ outcome: string }>;
}

function isInstallPromptEvent(event: Event): event is InstallPromptEvent {
  return "prompt" in event && typeof event.prompt === "function" && "userChoice" in event;
}

/** Takes the browser's offer to install in place of its own banner. Returns the function that stops listening. */
export function onInstallPrompt(listener: (event: InstallPromptEvent) => void): () => void {
  function handle(event: Event): void {
    if (!isInstallPromptEvent(event)) return;
    event.preventDefault();
    listener(event);
  }
  window.addEventListener("beforeinstallprompt", handle);
  return () => window.removeEventListener("beforeinstallprompt", handle);
}
