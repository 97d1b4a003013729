/*
 * Lets the user pick a file and an addressee, and hands both to `onFileSend` when the button is
 * pressed. `update` takes in each new state: it follows the open chat, redraws the addressee list
 * when its content differs and puts the selection back. The select shows the user's own choice if
 * there is one and the open chat otherwise. Both the picked file and the choice are dropped when
 * the account changes.
 */
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setText } from "../../core/dom/reconcile";
import { formatFileSize } from "../../core/format/files/file-size";
import type { AppState } from "../../core/model/app-state";
import { type ChatKind, type ChatTarget, normalizeChatTarget } from "../../core/model/chat-target";
import { createChangeDetector } from "../../core/same-inputs";
import { copyChosenFiles } from "../attach/chosen-files";
import { renderCard, renderOption } from "./page-parts";

const NO_FILE = "Файл не выбран";

/**
 * Writes a target as the text of an option: kind "dm" with id "7" becomes "dm:7". No target gives
 * the empty text, which is also the value of the placeholder option.
 */
function fileTargetValue(target: ChatTarget | null): string {
  return target ? `${target.kind}:${target.id}` : "";
}

function parseFileTargetValue(value: string): ChatTarget | null {
  // The kind ends at the first colon, so an id may hold colons itself: "group:a:b" gives "group"
  // and "a:b". The empty text does not match and leaves both parts undefined.
  const [, kind, id] = /^(\w+):(.*)$/s.exec(value) ?? [];
  return normalizeChatTarget({ kind, id });
}

/** The open chat is among them, also when it is no contact's: a file goes there unless another is chosen. */
function targetGroups({ friends, groups, boards, selected }: AppState) {
  const choices = (kind: ChatKind, records: { id: string; name?: string | null }[]) => {
    const isMissing = selected?.kind === kind && !records.some(({ id }) => id === selected.id);
    // `concat` makes a new list, so the one in the state stays as it was. The added chat is
    // labelled by its id when it has no name.
    const offered = isMissing ? records.concat(selected) : records;
    return offered.map(({ id, name }) => ({ label: name || id, value: fileTargetValue({ kind, id }) }));
  };
  // Only the id is passed on, so contacts are labelled by it, and nothing else about them reaches
  // the comparison in `drawChoices`.
  const contacts = friends.map(({ id }) => ({ id }));
  return [
    { label: "Контакты", choices: choices("dm", contacts) },
    { label: "Чаты", choices: choices("group", groups) },
    { label: "Доски", choices: choices("board", boards) },
  ].filter((group) => group.choices.length > 0);
}

export function createSendCard(onFileSend: (file: File | null, target: ChatTarget | null) => void) {
  const input = buildElement("input", { type: "file", "aria-label": "Файл" });
  const chosenFile = buildBlock("file-meta", NO_FILE);
  const select = buildElement("select", { "aria-label": "Адресат" });
  const accountChanged = createChangeDetector();
  const sourcesChanged = createChangeDetector();
  const choicesChanged = createChangeDetector();
  let openChat: ChatTarget | null = null;
  let userChoice: string | null = null;

  function showChosenFile(): void {
    const file = input.files?.[0];
    if (file) copyChosenFiles([file]);
    setText(chosenFile, file ? `${file.name} · ${formatFileSize(file.size)}` : NO_FILE);
  }

  input.addEventListener("change", showChosenFile);
  select.addEventListener("change", () => {
    // Picking the placeholder gives up the user's choice, and `showTarget` then moves the select
    // back to the open chat.
    userChoice = select.value || null;
    showTarget();
  });
  const send = () => onFileSend(input.files?.[0] ?? null, parseFileTargetValue(select.value) ?? openChat);

  /** The contact list changes with every presence notice; new options would close the open select. */
  function drawChoices(state: AppState): void {
    const groups = targetGroups(state);
    // `targetGroups` builds new arrays on every call, so the content is compared as text and not
    // the arrays themselves.
    if (!choicesChanged(JSON.stringify(groups))) return;
    const renderGroup = ({ label, choices }: (typeof groups)[number]) =>
      buildElement(
        "optgroup",
        { label },
        choices.map((choice) => renderOption(choice.label, choice.value)),
      );
    // Replacing the options loses the selection, which is why `update` calls `showTarget`
    // afterwards.
    select.replaceChildren(renderOption("— адресат —", ""), ...groups.map(renderGroup));
  }

  function showTarget(): void {
    const wanted = userChoice ?? fileTargetValue(openChat);
    if (select.value !== wanted) select.value = wanted;
  }

  /** The page outlives a logout, and the next account on the device must not send what this one has chosen. */
  function forgetChoices(): void {
    input.value = "";
    // Clearing the input from code fires no change event, so the label has to be brought up to
    // date here.
    showChosenFile();
    userChoice = null;
  }

  function update(state: AppState): void {
    // Stands before the early return so that a new account drops the old choice before the select
    // is drawn again.
    if (accountChanged(state.selfId)) forgetChoices();
    if (!sourcesChanged(state.selfId, state.friends, state.groups, state.boards, state.selected)) return;
    openChat = state.selected;
    drawChoices(state);
    // A chosen chat can vanish from the list. Setting the select to a value that no option has
    // would leave it blank, so the choice falls back to the open chat.
    if (![...select.options].some(({ value }) => value === userChoice)) userChoice = null;
    showTarget();
  }

  const element = renderCard(
    "Отправка",
    buildBlock("files-pick", input, chosenFile),
    buildBlock("files-send", select, buildButton("btn btn-primary", "Отправить", send)),
  );
  return { element, update, input };
}
