import type { ClipReference } from '#media/export-name.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { QuickPlace } from './quick-save.ts';

export interface PickSavePathPayload extends Partial<ClipReference> {
  title?: string;
  /** The clip's earlier file, to be overwritten. */
  replace?: string;
  /** Without a dialog, into the folder that was chosen last. */
  quick?: boolean;
  /** Also when nothing was ever saved. */
  first?: boolean;
}

/** `name` is the file's name alone. After a refused `replace` or `quick` the page asks another way. */
export type PickedPlace =
  | { canceled: false; ticket: string; name: string; replace?: true; quick?: true }
  | { canceled: true; replace?: false; quick?: false };

export interface RenderShortOptions {
  /** From "pick-save-path"; without one a dialog asks. */
  saveTicket?: string;
  projectId?: string;
  /** What the list of finished exports keeps of the clip. */
  library?: Partial<ExportMeta>;
}

export type RenderShortAnswer =
  | { canceled: true }
  | ({
      canceled: false;
      outputUrl: string;
      /** Only for films with material that an AI made. */
      aiLabel?: 'added' | 'failed';
    } & RenderResult);

export interface ExportRequests {
  'qx:shorts:pick-save-path': (payload: PickSavePathPayload) => PickedPlace;
  'qx:shorts:quick-save-place': () => QuickPlace;
  /** The next folder that the user chooses is an exception. */
  'qx:shorts:quick-save-hold': () => { ok: true };
  /** Rejects with one sentence for the user. */
  'qx:shorts:render-short': (payload: RenderPayload, options?: RenderShortOptions) => RenderShortAnswer;
  'qx:shorts:show-output': (
    outputPath: string,
  ) => { opened: true; outputPath: string; shellSkipped: boolean } | { opened: false; reason: string };
}
