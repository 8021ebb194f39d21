/**
 * Brings the speech of a film in another voice. What that voice has said of the source stays on this computer, so when a
 * clip says more than before, only the new stretches are ordered.
 */
import { join } from 'node:path';
import { createJoinedWork } from '#kit/joined-work.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { failed } from '#shared/answer.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { SilenceMap } from '#timing/silence-map.ts';
import type { AiFailure } from '../create/ai-create-client.ts';
import { newStamp } from '../create/result-files.ts';
import { placeSaid, type SaidPart, type Stretch, sharesAny, totalOf, unsaidOf } from './speech-stretches.ts';
import { keepSounds, openJobsOf, type SpokenVoice, type SpokenVoices } from './spoken-voices.ts';

/** Beyond this, the measured levels are those of noise. */
const MOST_DECIBELS = 12;

type SaidSpeech = SpokenVoice & Required<Pick<SpokenVoice, 'spans'>>;
type PlacedSpeech = SaidPart<SaidSpeech> & { at: number; decibels: number };
/** `path` is a temporary file. */
type BroughtSpeech = ({ ok: true } & Pick<SpokenVoice, 'path' | 'jobId' | 'provider' | 'louder'>) | AiFailure;

interface SpeechServices {
  ledger: Pick<Ledger, 'open'>;
  said: SpokenVoices;
  dir: string;
}

interface Wish {
  voiceId: string;
  /** Identifies the source by its sound. */
  source: string;
  film: readonly Stretch[];
}

/** What the handler of one press does for its speech. */
interface Press {
  /** The user has heard this speech, and wants all of it said in another way. */
  isAnother: boolean;
  onlyOpen: boolean;
  pausesOf(): Promise<SilenceMap>;
  /** Orders speech and waits until it is made. With `onlyOpen`, only what was ordered before. */
  order(spans: readonly Stretch[], onlyOpen: boolean): Promise<BroughtSpeech>;
}

/** The length that is paid for. */
export const paidSeconds = (spans: readonly Stretch[]) => Math.max(0.1, roundTo(totalOf(spans), 1));

/** All parts get as much louder than the source as the longest one is, so that nobody hears where they meet. */
function evenly(parts: readonly (SaidPart<SaidSpeech> & { at: number })[]): PlacedSpeech[] {
  const [longest] = parts.toSorted((one, other) => totalOf([other]) - totalOf([one]));
  return parts.map((part) => {
    const decibels = (longest?.sound.louder ?? 0) - (part.sound.louder ?? 0);
    return { ...part, decibels: clamp(decibels, -MOST_DECIBELS, MOST_DECIBELS) };
  });
}

export function createChangedSpeech({ ledger, said, dir }: SpeechServices) {
  const joinFetching = createJoinedWork<{ ok: true } | AiFailure>();

  async function bring(
    { voiceId, source, film }: Wish,
    { isAnother, onlyOpen, pausesOf, order }: Press,
  ): Promise<{ ok: true; parts: PlacedSpeech[]; jobIds: string[] } | AiFailure> {
    const group = said.keyOf(['change', voiceId, source]);
    const fetched: string[] = [];

    async function speech() {
      const all = (await said.listOf(group)).flatMap(({ spans, ...voice }) =>
        spans ? { ...voice, spans } : [],
      );
      return {
        here: all.filter(({ path, isHere }) => isHere && (!isAnother || fetched.includes(path))),
        coming: all.filter(({ isHere }) => !isHere),
      };
    }
    const unsaid = async () => unsaidOf(film, (await speech()).here, pausesOf);

    /** Two films may need the same order at once. The server deletes its sound as soon as one of them is finished. */
    const fetch = (path: string, spans: readonly Stretch[], onlyEarlier: boolean) =>
      joinFetching(path, async () => {
        const told = await order(spans, onlyEarlier);
        if (!told.ok) return told;
        const { ok, path: from, ...facts } = told;
        return keepSounds(said, [{ key: path, group, from, voice: { ...facts, path, spans } }]).then(
          () => ({ ok }),
          () => failed('add-failed'),
        );
      });

    // Speech that was ordered for other cuts is paid for, and may still be on its way.
    const open = (await ledger.open()).flatMap(({ json }) =>
      json?.kind === 'voice-change' && json.voiceId === voiceId ? json.seconds : [],
    );
    for (const { path, spans } of (await speech()).coming) {
      if (!open.includes(paidSeconds(spans)) || !sharesAny(spans, await unsaid())) continue;
      const told = await fetch(path, spans, true);
      if (told.ok) fetched.push(path);
      else if (told.reason !== 'gone') return told;
    }

    const lacking = await unsaid();
    if (lacking.length > 0) {
      const noted = (await speech()).coming.find(({ spans }) => same(spans, lacking));
      const path = noted?.path ?? join(dir, `ai-line-${newStamp()}.mp3`);
      // If the answer is lost, a press for other cuts still knows what was ordered.
      if (!noted && !onlyOpen) {
        const noting = said.add({ key: path, group, voice: { path, spans: lacking } });
        const isNoted = await noting.then(
          () => true,
          () => false,
        );
        if (!isNoted) return failed('add-failed');
      }
      const told = await fetch(path, lacking, onlyOpen);
      if (!told.ok) return told;
      fetched.push(path);
    }

    const parts = evenly(placeSaid(film, (await speech()).here));
    const sounds = parts.map(({ sound }) => sound);
    return { ok: true, parts, jobIds: await openJobsOf(ledger, sounds) };
  }

  return { bring };
}
