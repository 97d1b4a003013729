/*
 * Turns the server's answers about push subscriptions into a flag and a status text.
 */
import { asFlag } from "../../../core/readers";
import type { FrameHandlers } from "../frame-handlers";

export const pushHandlers = {
  pwa_push_subscribe_result(frame, { patch }) {
    // This alone decides the flag; active only picks the wording of a success.
    const ok = asFlag(frame.ok);
    const saved = asFlag(frame.active) ? "Push подписка активна" : "Push подписка сохранена (сервер выключен)";
    patch({ pwaPushSubscribed: ok, pwaPushStatus: ok ? saved : "Не удалось включить Push" });
  },

  pwa_push_unsubscribe_result(frame, { patch }) {
    // After a refusal the flag keeps its value, as nothing was removed.
    if (asFlag(frame.ok)) patch({ pwaPushSubscribed: false, pwaPushStatus: "Push отключен" });
    else patch({ pwaPushStatus: "Не удалось отключить Push" });
  },
} satisfies FrameHandlers;
