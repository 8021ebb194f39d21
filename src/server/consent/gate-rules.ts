import type { ChannelLosing, RequestChannel } from '#bridge/bridge-table.ts';
import { asRecord } from '#shared/record.ts';
import type { ConsentKind } from './consent-meta.ts';

export type GatedPayload = Record<string, unknown>;

export interface GateRule {
  kind: ConsentKind;
  /** When consent is needed. Null means always; the field is required, so that it can't be forgotten. */
  when: ((payload: GatedPayload) => boolean) | null;
  /** Asks the user only when the channel's check says that something will really be sent. */
  needsReady?: boolean;
  /** The arguments with which the request runs after the user refused. Without this function the request is refused. */
  refusedArgs?: (payload: GatedPayload) => unknown[];
}

const ADULT: GateRule = { kind: 'adult', when: null };
const SNS: GateRule = { kind: 'sns', when: null };

/** The requests that order something from an AI. */
export type AiOrder = ChannelLosing<'late'>;

/** The channels that send the user's material to an AI feature or a social platform. */
const GATE_RULES = {
  'qx:shorts:recommend': ADULT,
  'qx:shorts:longform:plan': ADULT,
  'qx:shorts:say:ask': ADULT,
  'qx:shorts:copy:generate': ADULT,
  'qx:shorts:translate': ADULT,
  'qx:shorts:design:reference': ADULT,
  'qx:shorts:channel:insights': ADULT,
  'qx:shorts:channel:plan': ADULT,
  'qx:shorts:ai:create': ADULT,
  'qx:shorts:tools:thumb-ai': ADULT,
  'qx:shorts:ai:voice': { kind: 'adult', when: ({ step }) => step !== 'list' && step !== 'delete' },
  'qx:shorts:tts:speak': ADULT,
  'qx:shorts:speakers:label': ADULT,
  'qx:shorts:scratch:plan': ADULT,
  'qx:shorts:scratch:asset': { kind: 'adult', when: ({ pick }) => pick === 'image' || pick === 'video' },
  'qx:shorts:scratch:voice': ADULT,
  'qx:shorts:scratch:run': ADULT,
  'qx:shorts:scratch:resume': ADULT,
  'qx:shorts:scratch:swap': { kind: 'adult', when: ({ way }) => way !== 'other' },
  'qx:shorts:social:connect': SNS,
  'qx:shorts:social:publish': SNS,
  'qx:shorts:social:retry': SNS,
  'qx:shorts:transcribe:start': {
    kind: 'adult',
    when: ({ provider }) => provider !== 'whisper',
    needsReady: true,
    refusedArgs: (payload) => [{ ...payload, provider: 'whisper' }],
  },
} satisfies Partial<Record<RequestChannel, GateRule>> &
  Record<Extract<AiOrder, `qx:shorts:${string}`>, GateRule>;

/** The channels of the page with which the user asks an AI for something. */
export type AiChannel = Exclude<keyof typeof GATE_RULES, `qx:shorts:social:${string}`>;

const CHANNEL = /^[a-z][a-z0-9-]*(:[a-z0-9-]+)+$/;
const rules = new Map<string, Readonly<GateRule>>(Object.entries(GATE_RULES));

export const gateRuleOf = (channel: string) => rules.get(channel);

function isRule(value: unknown): boolean {
  const { kind, when, needsReady, refusedArgs } = asRecord(value) ?? {};
  return (
    (kind === 'adult' || kind === 'sns') &&
    (when === null || typeof when === 'function') &&
    ['undefined', 'boolean'].includes(typeof needsReady) &&
    ['undefined', 'function'].includes(typeof refusedArgs)
  );
}

/**
 * Adds rules for an edition's own channels. Must be called before these are registered. Existing rules can't be
 * replaced.
 */
export function addGateRules(added: Readonly<Record<string, GateRule>>): void {
  if (!asRecord(added)) throw new Error('auth-meta: rules map');
  for (const [channel, rule] of Object.entries(added)) {
    if (!CHANNEL.test(channel) || !isRule(rule)) throw new Error('auth-meta: rule shape');
    if (!rules.has(channel)) rules.set(channel, Object.freeze({ ...rule }));
  }
}
