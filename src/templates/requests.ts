import type { OkAnswer } from '#shared/answer.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import type { ReferenceImage } from './reference/reference-images.ts';

export type ReferenceRequest = { kind: 'youtube'; url: string } | { kind: 'image'; images: ReferenceImage[] };
/** `preview` is the first picture that was read, as a data address. */
export type ReferenceAnswer = OkAnswer<{ template: Template; notes: string[]; preview: string }>;
/** `key` names the invalid field of the design. */
export type SaveAnswer = { ok: true } | { ok: false; reason?: string; key?: string };

export interface TemplateRequests {
  /** The template that was used last is at the end. */
  'qx:shorts:templates:list': () => OkAnswer<{ templates: Template[] }>;
  'qx:shorts:templates:save': (template: Template) => SaveAnswer;
  'qx:shorts:templates:remove': (payload: { id: string }) => OkAnswer;
  'qx:shorts:templates:rename': (payload: { id: string; name: string }) => OkAnswer;
  'qx:shorts:templates:duplicate': (payload: {
    id: string;
    newId: string;
    name: string;
  }) => OkAnswer<{ template: Template }>;
  'qx:shorts:templates:touch': (payload: { id: string }) => OkAnswer;
  'qx:shorts:design:supported': () => boolean;
  'qx:shorts:design:reference': (payload: ReferenceRequest) => ReferenceAnswer;
  /** Copies pictures into a folder. Rejects when none can be copied. */
  'qx:shorts:save-template-shots': (payload: { shots: { path: string; name?: string }[] }) => {
    directory: string;
    saved: string[];
  };
}
