/*
 * Describes a browser page driven from a script: `build` sizes it to the plan, `capture` returns
 * PNG bytes, and `close` ends the whole browser.
 */
import type { Page } from 'puppeteer-core';
import type { StageAssets, StagePlan } from '#church/photo-stage/plan/stage-plan.ts';

export function openStagePage(runFile: (name: string) => string): Promise<{
  page: Page;
  build(plan: StagePlan, assets?: StageAssets): Promise<{ total: number }>;
  seek(t: number, before?: number): Promise<boolean>;
  capture(): Promise<Uint8Array>;
  close(): Promise<void>;
}>;
