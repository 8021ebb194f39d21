import { SAMPLE_IDS, type SampleId } from '#projects/sample-list.ts';
import type { RecommendGenre } from '#shared/project/checks/recommendation.ts';
import { SAMPLE_TEXTS } from '../ko-editing.ts';
import type { Sample } from './new-project.ts';

interface SampleCard extends Sample {
  id: SampleId;
  title: string;
  kind: string;
  seconds: number;
  picture: string;
}

const FACTS: Record<SampleId, { seconds: number; genre: RecommendGenre }> = {
  'ko-review': { seconds: 63, genre: 'review' },
  'ko-info': { seconds: 55, genre: 'lecture' },
  'ko-talk': { seconds: 76, genre: 'interview' },
};

const CHANNEL = 'Tessaline';

/** The videos that come with the application, as the home screen shows them. */
export const SAMPLES: readonly SampleCard[] = SAMPLE_IDS.map((id) => {
  const { title, kind } = SAMPLE_TEXTS[id];
  const origin = { channelName: CHANNEL, originalTitle: title };
  return {
    id,
    // The project has the sample's title as its name, so that the user finds it again.
    name: title,
    title,
    kind,
    origin,
    ...FACTS[id],
    credit: { license: 'cc-by', ...origin },
    picture: `./samples/${id}.jpg`,
  };
});
