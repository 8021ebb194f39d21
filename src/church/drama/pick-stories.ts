import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { placeInCopy, type SaidLine } from '#shared/same-speech.ts';
import type { DramaPick, Sermon, ServerSteps } from './server-steps.ts';

/** Longer than the server looks at the longest sermon. */
const WHILE_LOOKING: Patience = { firstMs: 2000, longestMs: 5000, attempts: 60 };

const isMostly = (one: SourceSpan, other: SourceSpan) =>
  2 * (Math.min(one.end, other.end) - Math.max(one.start, other.start)) >=
  Math.max(one.end - one.start, other.end - other.start);

interface PickPlace {
  texts?: string[];
  /** Orders of earlier versions lack the times. */
  lines?: SaidLine[];
  only?: SourceSpan;
}

/** Returns the stories of an earlier search that a shortened copy of its sermon still tells, with their times there. */
function storiesIn({ sentences }: Sermon, { lines, only }: PickPlace, answer: unknown): DramaPick[] {
  const placeOf = lines && !only && placeInCopy(lines, sentences);
  if (!placeOf) return [];
  return (listOf(asRecord(answer)?.picks) as DramaPick[]).flatMap((pick) => {
    const span = placeOf(pick);
    return span ? { ...pick, ...span } : [];
  });
}

/** Stories whose answer was lost also come after some sentences were corrected, or the clip was trimmed. */
function placeOf({ sermon, only }: ServerSteps['pick']['body']) {
  const texts = sermon.sentences.map(({ text }) => text);
  return {
    place: { texts, only, ...(!only && { lines: sermon.sentences }) },
    saidIn(other: unknown, answer: unknown) {
      const picks = only ? [] : storiesIn(sermon, other as PickPlace, answer);
      return picks.length > 0 ? { picks } : null;
    },
    isSamePlace(other: unknown) {
      const { texts: before, only: part } = other as PickPlace;
      const isSamePart = only && part ? isMostly(only, part) : only === part;
      if (!before || !isSamePart) return false;
      const same = texts.filter((text) => before.includes(text)).length;
      return 2 * same >= Math.max(texts.length, before.length);
    },
  };
}

/** Finds the stories in a sermon. When an earlier answer was lost, the server may still be looking. */
export async function pickStories(
  client: Pick<AiCreateClient, 'drama'>,
  body: ServerSteps['pick']['body'],
  patience = WHILE_LOOKING,
): Promise<OkAnswer<ServerSteps['pick']['answer']>> {
  const ask = () => client.drama({ kind: 'drama', step: 'pick', ...body }, placeOf(body));
  const isLooking = (answer: Awaited<ReturnType<typeof ask>>) => answer.ok && answer.status === 202;
  const answer = await untilFinal(ask, (told) => !isLooking(told), new AbortController().signal, patience);
  if (!answer.ok) return failed(answer.code ?? answer.reason);
  if (isLooking(answer)) return failed('busy');
  const { only, picks, direct } = answer.body ?? {};
  if (only) return { ok: true, only: { ...(only as DramaPick), ...body.only } };
  const { picks: known = picks } = asRecord(answer.earlierPlace) ?? {};
  return { ok: true, picks: listOf(known) as DramaPick[], direct: direct === true };
}
