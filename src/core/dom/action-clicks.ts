/** What the buttons do, by their `data-action`. */
export type ButtonActions = Readonly<Record<string, (button: HTMLButtonElement, event: MouseEvent) => void>>;

/** Serves every button under `root` that the table names, including those drawn later. */
export function routeButtonClicks(root: HTMLElement, actions: ButtonActions): void {
  root.addEventListener("click", (event) => {
    const button = event.target instanceof Element && event.target.closest<HTMLButtonElement>("button[data-action]");
    const action = button && actions[button.dataset.action ?? ""];
    if (!action) return;
    event.preventDefault();
    action(button, event);
  });
}
