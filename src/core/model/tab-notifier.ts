export interface NotifierSnapshot {
  anyVisible: boolean;
  anyFocused: boolean;
  leader: boolean;
}

/** A "yes" uses the event up for all tabs for `windowMs` (two minutes by default): ask only when about to act. */
type AlertDecision = (eventKey: string, windowMs?: number) => boolean;

/** Every tab hears every event; this decides which one of them alerts the user. */
export interface TabNotifier {
  getSnapshot(): NotifierSnapshot;
  shouldShowToast: AlertDecision;
  shouldPlaySound: AlertDecision;
  shouldShowSystemNotification: AlertDecision;
}
