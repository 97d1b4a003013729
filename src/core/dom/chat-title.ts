import { buildElement } from "./build-element";

/** Writes a title such as "Чат с: Борис". Its first words stand apart, since a phone has room for the name only. */
export function setChatTitle(host: Element, title: string): void {
  if (host.textContent === title) return;
  const nameStart = title.indexOf(": ") + 1;
  const kind = buildElement("span", { class: "title-kind" }, [title.slice(0, nameStart)]);
  host.replaceChildren(kind, title.slice(nameStart));
}
