/*
 * Builds the texts shown in place of results or beside them: what to type before a search, what to
 * try when nothing was found, and when the server can be searched. Each call returns a new element
 * and keeps no state.
 */
import { buildElement } from "../../../core/dom/build-element";
import { buildNote } from "./result-parts";

function buildEmptyBlock(title: string, text: string): HTMLElement {
  return buildElement("div", { class: "page-empty icon" }, [
    buildElement("div", { class: "page-empty-title" }, [title]),
    buildElement("div", { class: "page-empty-sub" }, [text]),
  ]);
}

export function buildStartBlock(): HTMLElement {
  return buildEmptyBlock(
    "Введите имя, @логин или ID",
    "По контактам и истории поиск работает сразу, по серверу — от 3 цифр ID или 3+ символов логина (@ необязателен). Фильтры: from:@логин, #тег",
  );
}

/**
 * `reachesServer` tells whether the query was fit for the server. For "12" the text explains the
 * minimum length; for "123" it suggests checking the query.
 */
export function buildNothingFound(reachesServer: boolean): HTMLElement {
  return buildEmptyBlock(
    "Ничего не найдено",
    reachesServer
      ? "Проверьте запрос или попробуйте другие первые цифры/буквы"
      : "Локально ничего не найдено. Для поиска по серверу нужно минимум 3 цифры ID или 3+ символа логина (@ необязателен)",
  );
}

export function buildServerHint(): HTMLElement {
  return buildNote("Поиск по серверу доступен от 3 цифр ID или 3+ символов логина (@ необязателен)");
}
