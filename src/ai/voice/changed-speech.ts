/**
 * Brings the speech of a film in another voice. What that voice has said stays on this computer together with the speech
 * that was sent for it, so when a clip says more than before, or is made anew with one other line, only that is ordered.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { copyThrough } from '#kit/atomic-file.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { rm } from '#kit/patient-files.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { failed } from '#shared/answer.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { SilenceMap } from '#timing/silence-map.ts';
import type { AiFailure } from '../create/ai-create-client.ts';
import { newStamp } from '../create/result-files.ts';
import { sharedStretches } from './same-speech.ts';
import {
  inSource,
  placeSaid,
  type SaidPart,
  type SaidSpan,
  type Stretch,
  sharesAny,
  totalOf,
  unsaidOf,
} from './speech-stretches.ts';
import { keepSounds, openJobsOf, type SpokenVoice, type SpokenVoices } from './spoken-voices.ts';

/** Beyond this, the measured levels are those of noise. */
const MOST_DECIBELS = 12;
/** Comparing two minutes of speech takes up to half a second. */
const MOST_COMPARED = 10;

/** `spans` are the moments of the present source that it says, and `ordered` those for which it was made. */
type SaidSpeech = SpokenVoice & { group: string; spans: readonly SaidSpan[]; ordered: readonly Stretch[] };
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
  /** Takes these stretches out of the source into a temporary file. Returns null when that fails. */
  speechOf(spans: readonly Stretch[]): Promise<string | null>;
  /** Returns the samples that `sharedStretches` compares, or null when they can't be read. */
  samplesOf(speech: string): Promise<Float64Array | null>;
  /** Orders a voice for this speech and waits until it is made. With `onlyOpen`, only what was ordered before. */
  order(speech: string, seconds: number, onlyOpen: boolean): Promise<BroughtSpeech>;
}

/** What a voice has said of a source is kept under this. */
export const speechGroup = (voiceId: string, source: string) => ['change', voiceId, source];

/** The length that is paid for. */
const paidSeconds = (spans: readonly Stretch[]) => Math.max(0.1, roundTo(totalOf(spans), 1));

/** All parts get as much louder than the source as the longest one is, so that nobody hears where they meet. */
function evenly(parts: readonly (SaidPart<SaidSpeech> & { at: number })[]): PlacedSpeech[] {
  const [longest] = parts.toSorted((one, other) => totalOf([other]) - totalOf([one]));
  return parts.map((part) => {
    const decibels = (longest?.sound.louder ?? 0) - (part.sound.louder ?? 0);
    return { ...part, decibels: clamp(decibels, -MOST_DECIBELS, MOST_DECIBELS) };
  });
}

/** The speech that was sent for a voice lies beside it. */
const sentFor = (path: string) => path.replace(/\.mp3$/, '-sent.mp3');

export function createChangedSpeech({ ledger, said, dir }: SpeechServices) {
  const joinFetching = createJoinedWork<{ ok: true } | AiFailure>();

  async function bring(
    { voiceId, source, film }: Wish,
    { isAnother, onlyOpen, pausesOf, speechOf, samplesOf, order }: Press,
  ): Promise<{ ok: true; parts: PlacedSpeech[]; jobIds: string[] } | AiFailure> {
    const group = said.keyOf(speechGroup(voiceId, source));
    const speaker = said.keyOf(['change', voiceId]);
    const fetched: string[] = [];
    /** Which moments of this source are said by what was ordered for another one, by its path. */
    const elsewhere = new Map<string, SaidSpan[]>();

    async function speech() {
      const others = (await said.listOf(speaker)).filter(({ path }) => elsewhere.has(path));
      const all = [...(await said.listOf(group)), ...others].flatMap(({ spans, ...voice }) =>
        spans ? { ...voice, spans: elsewhere.get(voice.path) ?? spans, ordered: spans } : [],
      );
      return {
        here: all.filter(({ path, isHere }) => isHere && (!isAnother || fetched.includes(path))),
        coming: all.filter(({ isHere }) => !isHere),
      };
    }
    const unsaid = async () => unsaidOf(film, (await speech()).here, pausesOf);

    /** A film that is made anew sounds like the earlier one, except for what was changed. So does a copy of a video. */
    async function lookElsewhere() {
      const others = (await said.listOf(speaker))
        .filter((voice) => voice.group !== group && existsSync(sentFor(voice.path)))
        .slice(0, MOST_COMPARED);
      const own = others.length > 0 && (await speechOf(film));
      const samples = own && (await samplesOf(own));
      for (const { path } of samples ? others : []) {
        const known = await samplesOf(sentFor(path));
        const shared = samples && known ? await sharedStretches(samples, known) : [];
        if (shared.length > 0) elsewhere.set(path, inSource(film, shared));
      }
    }

    /** Two films may need the same order at once. The server deletes its sound as soon as one of them is finished. */
    const fetch = (
      { path, ordered: spans, ...sound }: Pick<SaidSpeech, 'path' | 'ordered' | 'group'>,
      onlyEarlier: boolean,
    ) =>
      joinFetching(path, async () => {
        const sent = existsSync(sentFor(path)) ? sentFor(path) : await speechOf(spans);
        const told = sent ? await order(sent, paidSeconds(spans), onlyEarlier) : failed('failed');
        if (!told.ok) return told;
        const { ok, path: from, ...facts } = told;
        const kept = { key: path, group: sound.group, speaker, from, voice: { ...facts, path, spans } };
        return keepSounds(said, [kept]).then(
          () => ({ ok }),
          () => failed('add-failed'),
        );
      });

    /** If the answer is lost, a press for other cuts or for a film made anew still knows what was ordered. */
    async function note(path: string, spans: readonly Stretch[]): Promise<{ ok: true } | AiFailure> {
      const sent = await speechOf(spans);
      if (!sent) return failed('failed');
      try {
        await mkdir(dir, { recursive: true });
        await copyThrough(sent, sentFor(path));
        await said.add({ key: path, group, speaker, voice: { path, spans } });
        return { ok: true };
      } catch {
        await rm(sentFor(path), { force: true }).catch(() => {});
        return failed('add-failed');
      }
    }

    if (!isAnother && (await unsaid()).length > 0) await lookElsewhere();

    // Speech that was ordered for other cuts is paid for, and may still be on its way.
    const open = (await ledger.open()).flatMap(({ json }) =>
      json?.kind === 'voice-change' && json.voiceId === voiceId ? json.seconds : [],
    );
    for (const sound of (await speech()).coming) {
      if (!open.includes(paidSeconds(sound.ordered)) || !sharesAny(sound.spans, await unsaid())) continue;
      const told = await fetch(sound, true);
      if (told.ok) fetched.push(sound.path);
      else if (told.reason !== 'gone') return told;
    }

    const lacking = await unsaid();
    if (lacking.length > 0) {
      const noted = (await speech()).coming.find(
        (sound) => sound.group === group && same(sound.ordered, lacking),
      );
      const path = noted?.path ?? join(dir, `ai-line-${newStamp()}.mp3`);
      const told = noted || onlyOpen ? { ok: true as const } : await note(path, lacking);
      const brought = told.ok ? await fetch({ path, group, ordered: lacking }, onlyOpen) : told;
      if (!brought.ok) return brought;
      fetched.push(path);
    }

    const parts = evenly(placeSaid(film, (await speech()).here));
    const sounds = parts.map(({ sound }) => sound);
    return { ok: true, parts, jobIds: await openJobsOf(ledger, sounds) };
  }

  return { bring };
}
