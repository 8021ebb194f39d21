/**
 * The runner adds the reason to `failed` unless it is unknown.
 */
export const AUTO_DRAFT_COPY = {
  made: '자동 초안을 하나 만들었어요',
  failed: '자동 초안을 만들지 못했어요',
} as const;
