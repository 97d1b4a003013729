/*
 * Draws the card of people, groups and boards that the server found. Each hit arrives already
 * classified; its `obstacle` picks the request buttons out of `SERVER_REQUESTS`, and `canOpen`
 * decides whether the row itself can be clicked. Rows are cached by the hit's key, while the
 * disabled and selected states are set anew on each draw.
 */
import { renderAvatar } from "../../../chat/avatar";
import { buildElement, classNames } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { createElementCache, setDisabled } from "../../../core/dom/reconcile";
import { joinDetails } from "../../../core/format/details";
import type { SearchPageOptions } from "../search-options";
import {
  buildMark,
  buildNote,
  buildPresenceDot,
  buildResultRow,
  createSection,
  markSelected,
  type ResultRow,
} from "./result-parts";
import { SERVER_REQUESTS, type ServerResultClass } from "./server-results";

function buildRowContent({ target: { kind, id }, result, canOpen }: ServerResultClass): Node[] {
  const avatar = renderAvatar(kind, id);
  // Groups and boards have no presence and no star, so their id follows a "#" mark.
  if (kind !== "dm") return [buildMark("row-prefix", "#"), avatar, buildElement("span", { class: "row-label" }, [id])];
  return [
    buildMark("row-star", canOpen ? "★" : " "),
    avatar,
    buildPresenceDot(result.online ?? false),
    buildElement("span", { class: "row-id" }, [id]),
  ];
}

function describeAccess({ pendingIn, pendingOut, obstacle }: ServerResultClass): string {
  // A part whose condition fails is false. A stranger or an open contact without requests has no
  // part at all, and the row then gets no note.
  return joinDetails(
    pendingIn && "Входящий запрос",
    pendingOut && "Ожидает подтверждения",
    obstacle === "closedGroup" && "Доступ по запросу",
    obstacle === "openBoard" && "Открытая доска",
  );
}

/** What the server's directory found, each with the requests that fit it. */
export function createServerSection(options: SearchPageOptions, onHitClick: (hit: ServerResultClass) => void) {
  const drawSection = createSection("search-group-contacts search-group-people");
  const rows = createElementCache<ResultRow>();

  function renderServerSearchRow(hit: ServerResultClass): ResultRow {
    const { item, row } = buildResultRow("row", buildRowContent(hit), () => onHitClick(hit));
    const access = describeAccess(hit);
    // An incoming request matches two entries and gets two buttons, to accept and to decline. A
    // null obstacle matches none, as with a friend or the user's own id.
    const buttons = SERVER_REQUESTS.filter(({ obstacle }) => obstacle === hit.obstacle).map(
      ({ label, action, primary }) =>
        buildButton(classNames("btn btn-small", primary && "btn-primary"), label, () => options[action](hit.target.id)),
    );
    if (access) item.append(buildNote(access));
    // The buttons go into the item, outside the row, so that pressing one does not also open the
    // chat.
    if (buttons.length > 0) item.append(buildElement("div", { class: "page-actions" }, buttons));
    return { item, row };
  }

  /** `selected` is null unless these rows are being selected. */
  return function draw(
    hits: readonly ServerResultClass[],
    selected: readonly ServerResultClass[] | null,
    avatarsRev: number,
  ) {
    const items = hits.map((hit) => {
      // What a row shows or offers has to follow from these and the key. The obstacle is not
      // listed, as it comes from the id and kind in the key together with `canOpen` and the two
      // pending flags.
      const inputs = [hit.result.online, hit.canOpen, hit.pendingIn, hit.pendingOut, avatarsRev];
      const { item, row } = rows.get(hit.key, inputs, () => renderServerSearchRow(hit));
      // A chat that cannot be opened has a dead row, except during selection, when a click picks
      // it instead. This is set outside the cache, since selecting changes none of its inputs.
      setDisabled(row, !hit.canOpen && !selected);
      // Compares by identity: `selected` has to hold the same objects as `hits`, not equal ones
      // from an earlier classification.
      markSelected(row, selected?.includes(hit) ?? null);
      return item;
    });
    rows.sweep();
    return items.length > 0 ? drawSection("Поиск по ID/@логину", items) : null;
  };
}
