/** The videos that come with the application, for those who have none at hand. The first one is the default. */
export const SAMPLE_IDS = ['ko-review', 'ko-info', 'ko-talk'] as const;
export type SampleId = (typeof SAMPLE_IDS)[number];

/** No id stands for the first sample; null for one that doesn't exist. */
export function sampleIdOf(value: unknown): SampleId | null {
  return SAMPLE_IDS.find((id) => id === (value ?? SAMPLE_IDS[0])) ?? null;
}
