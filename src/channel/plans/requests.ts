import type { OkAnswer } from '#shared/answer.ts';
import type { ChannelPlan } from './plan-records.ts';
import type { ChannelPlanRequest } from './plan-request.ts';

/** One part of an analysis. The core passes it on unchecked, and the page checks it. */
export type InsightsPart =
  | { part: 'stats'; insights: Record<string, unknown> }
  | { part: 'topics'; topics: unknown[] }
  | { part: 'patterns' | 'rhythm' | 'split' | 'comments' | 'identity' | 'roadmap'; value: unknown }
  | { part: 'done' };

export interface ChannelInsightsRequest {
  channel: string;
  language: string;
  recentShorts?: true;
  sections?: true;
}

/**
 * `orderedAt`: the time of the figures in milliseconds, if they were ordered through the ledger. `isCut`: the connection
 * broke before all parts had come.
 */
export type InsightsAnswer = OkAnswer<{
  insights: Record<string, unknown>;
  orderedAt?: number;
  isCut?: boolean;
}>;

/** With the reason "unsaved", the result contains the server's ideas, so that they aren't lost. */
export type PlanAnswer =
  { ok: true; items: ChannelPlan[] } | { ok: false; reason?: string; plans?: unknown[] };

export interface ChannelRequests {
  /** `turn` is repeated in every part, to identify the request. */
  'qx:shorts:channel:insights': (payload: ChannelInsightsRequest & { turn: number }) => InsightsAnswer;
  'qx:shorts:channel:plan': (payload: ChannelPlanRequest) => PlanAnswer;
  'qx:shorts:channel:plans:list': () => OkAnswer<{ items: ChannelPlan[]; corrupt: boolean }>;
  'qx:shorts:channel:plans:remove': (payload: { id: string }) => { ok: boolean };
  'qx:shorts:channel:plans:note': (payload: { id: string; note: string }) => OkAnswer<{ item: ChannelPlan }>;
  'qx:shorts:channel:plans:made': (payload: { id: string; on: boolean }) => OkAnswer<{ item: ChannelPlan }>;
}

export interface ChannelPushes {
  'qx:shorts:channel:part': { turn: number; part: InsightsPart };
}
