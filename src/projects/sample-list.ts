/**
 * The sample videos that come with the application, for users without a video at hand. The first one is the default.
 */
export const SAMPLE_IDS = ['ko-review', 'ko-info', 'ko-talk'] as const;
export type SampleId = (typeof SAMPLE_IDS)[number];

/** The id of a sample. A missing value means the first one; null for an unknown id. */
export function sampleIdOf(value: unknown): SampleId | null {
  return SAMPLE_IDS.find((id) => id === (value ?? SAMPLE_IDS[0])) ?? null;
}
