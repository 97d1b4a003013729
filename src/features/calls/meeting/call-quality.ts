import { joinDetails } from "../../../core/format/details";

const LEVEL_LABELS = {
  unknown: "сеть: —",
  connecting: "сеть: подключение",
  good: "сеть: хорошее",
  unstable: "сеть: нестабильно",
  failed: "сеть: сбой",
};

export interface CallQuality {
  level: keyof typeof LEVEL_LABELS;
  label: string;
  detail: string;
  participants: number | null;
  /** False when the call runs through the meeting service's video bridge. */
  p2p: boolean | null;
  /** The height of the received video, in pixels. */
  videoQuality: number | null;
  /** 0 for never. */
  updatedAt: number;
}

export const defaultCallQuality: Readonly<CallQuality> = {
  level: "unknown",
  label: LEVEL_LABELS.unknown,
  detail: "Метрики звонка пока недоступны",
  participants: null,
  p2p: null,
  videoQuality: null,
  updatedAt: 0,
};

export function callQualityLabel(level: CallQuality["level"]): string {
  return LEVEL_LABELS[level];
}

/** The text of the call window's quality indicator. */
export function callQualityLabelOf({ label, level }: CallQuality): string {
  return label || callQualityLabel(level);
}

/** The indicator's tooltip. */
export function callQualityDetailOf(quality: CallQuality): string {
  return callQualityDetail(quality) || defaultCallQuality.detail;
}

function callQualityDetail({ detail, participants, p2p, videoQuality }: CallQuality): string {
  const facts = [
    detail,
    participants !== null && `участников: ${participants}`,
    p2p !== null && (p2p ? "P2P" : "JVB"),
    videoQuality !== null && `video: ${videoQuality}p`,
  ];
  return joinDetails(...facts);
}
