import type { RequestChannel } from '#bridge/bridge-table.ts';
import type { AskerEvent } from '#bridge/contract.ts';
import type { ConsentGate } from '#bridge/request-frame.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import type { AgeWatch } from './age-watch.ts';
import type { AskBroker } from './ask-broker.ts';
import { type ConsentRecords, NEEDS } from './auth-meta.ts';
import { type ConsentKind, needsAdult } from './consent-meta.ts';
import { type GatedPayload, gateRuleOf } from './gate-rules.ts';

const REFUSAL_REASONS = { adult: 'age', sns: 'consent' };

/** With `unsent`, the page knows that this request has ordered nothing, and doesn't repeat it for a lost answer. */
const refused = (reason: string, unsent: unknown = true) => ({ ...failed(reason), unsent });

type ReadyCheck = (payload: GatedPayload) => Promise<boolean>;

interface ConsentGateOptions {
  records: ConsentRecords;
  ask: AskBroker['ask'];
  ageWatch: Pick<AgeWatch, 'run'>;
}

/** Asks for the user's consent before their material is sent anywhere. Guests are never asked. */
export function createConsentGate({ records, ask, ageWatch }: ConsentGateOptions) {
  const readyChecks = new Map<string, ReadyCheck>();
  const questions = new Map<ConsentKind, Promise<boolean>>();

  /** The first missing confirmation. If the account can't be read, only confirmations from this run count. */
  async function missing(kind: ConsentKind): Promise<ConsentKind | 'terms' | undefined> {
    const meta = await records.read();
    if (!meta && !records.hasSession()) return undefined;
    return (['terms', kind] as const).find((each) =>
      meta ? NEEDS[each](meta) : !records.confirmedHere(each),
    );
  }

  /** Requests that arrive together share one question and one write. */
  function askOnce(kind: ConsentKind, event: AskerEvent): Promise<boolean> {
    const askAndConfirm = async () => {
      const yes = await ask(kind, event);
      if (yes) await records.confirm({ [kind]: true });
      return yes;
    };
    const question = questions.get(kind) ?? askAndConfirm().finally(() => questions.delete(kind));
    questions.set(kind, question);
    return question;
  }

  async function ensure(kind: ConsentKind, event: AskerEvent): Promise<'ok' | 'refused' | 'terms'> {
    const lacking = await missing(kind);
    if (lacking === 'terms') return 'terms';
    return !lacking || (await askOnce(kind, event)) ? 'ok' : 'refused';
  }

  const run: ConsentGate['run'] = async (channel, handler, event, args) => {
    const rule = gateRuleOf(channel);
    const payload = asRecord(args[0]) ?? {};
    const work = () => handler(event, ...args);
    if (!rule || (rule.when && !rule.when(payload))) return work();
    if (
      rule.needsReady &&
      !(await readyChecks
        .get(channel)?.(payload)
        .catch(() => false))
    )
      return work();

    const { kind, refusedArgs } = rule;
    const verdict = await ensure(kind, event);
    if (verdict === 'terms') return refused('terms');
    if (verdict === 'refused') {
      return refusedArgs
        ? handler(event, ...refusedArgs(payload), ...args.slice(1))
        : refused(REFUSAL_REASONS[kind]);
    }
    if (kind === 'sns') return work();

    const first = await ageWatch.run(work);
    if (!first.ageRefused) return first.value;
    // The server says that the age isn't confirmed. The account is read again, the user is asked at most once, and the
    // request is repeated at most once.
    const meta = await records.read({ fresh: true });
    if (!meta || needsAdult(meta)) {
      if (!(await ask('adult', event)))
        return refusedArgs ? first.value : refused(REFUSAL_REASONS.adult, asRecord(first.value)?.unsent);
      if (!(await records.confirm({ adult: true })).ok) return first.value;
    }
    return (await ageWatch.run(work)).value;
  };

  return {
    gateRuleOf,
    ensure,
    run,
    /** Sets the check for a rule with `needsReady`. Without a check the channel never asks. */
    setReadyCheck: (channel: RequestChannel, check: ReadyCheck) => void readyChecks.set(channel, check),
    /**
     * Whether the user has consented, for work that starts automatically. It never asks, and such work must not use the
     * server when this is false.
     */
    isConfirmed: async (kind: ConsentKind) => (await missing(kind)) === undefined,
  };
}
