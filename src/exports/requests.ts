import type { ClipReference } from '#media/export-name.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { QuickPlace } from './quick-save.ts';

export interface PickSavePathPayload extends Partial<ClipReference> {
  title?: string;
  /** The earlier file of the clip, which should be replaced. */
  replace?: string;
  /** Saves without a dialog in the last chosen folder. */
  quick?: boolean;
  /** Allows that even when nothing was ever saved. */
  first?: boolean;
}

/**
 * Where the film will be saved. `name` is the file name without its path. When `replace` or `quick` is refused, the
 * page asks again without it.
 */
export type PickedPlace =
  | { canceled: false; ticket: string; name: string; replace?: true; quick?: true }
  | { canceled: true; replace?: false; quick?: false };

export interface RenderShortOptions {
  /** The ticket from "pick-save-path". Without it a dialog opens. */
  saveTicket?: string;
  projectId?: string;
  /** The facts about the clip for the library of finished films. */
  library?: Partial<ExportMeta>;
}

export type RenderShortAnswer =
  | { canceled: true }
  | ({
      canceled: false;
      outputUrl: string;
      /** Set only for films with AI-made material. */
      aiLabel?: 'added' | 'failed';
    } & RenderResult);

export interface ExportRequests {
  'qx:shorts:pick-save-path': (payload: PickSavePathPayload) => PickedPlace;
  'qx:shorts:quick-save-place': () => QuickPlace;
  /** Ignores the next chosen folder for saving without a dialog. */
  'qx:shorts:quick-save-hold': () => { ok: true };
  /** Renders a clip. A failed render rejects with a message for the user. */
  'qx:shorts:render-short': (payload: RenderPayload, options?: RenderShortOptions) => RenderShortAnswer;
  'qx:shorts:show-output': (
    outputPath: string,
  ) => { opened: true; outputPath: string; shellSkipped: boolean } | { opened: false; reason: string };
}
