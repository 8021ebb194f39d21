/** Reads a render payload from outside. Every field has its type and lies within its limits afterwards. */
import { anyNumber, integer, listOf, oneOf, onlyTrue, recordOf, text } from '../project/checks/fields.ts';
import { SILENCE_TRIM_MODES } from '../project/project-types.ts';
import { asRecord } from '../record.ts';
import { readCandidate, readSpeed } from './reading/cut-fields.ts';
import { attachedFields, pictureFields } from './reading/picture-fields.ts';
import { soundFields } from './reading/sound-fields.ts';
import { captionFields, readTitle } from './reading/text-fields.ts';
import { limited, looseAmount } from './reading/values.ts';
import type { PrecisionWord, RenderPayload } from './render-payload.ts';

const precisionWord = recordOf<PrecisionWord>(
  {
    captionId: text(1),
    wordIndex: integer(0),
    text: text(),
    start: anyNumber,
    end: anyNumber,
    confidence: looseAmount,
    unknownChars: text(1),
    alignedChars: text(1),
  },
  { required: ['captionId', 'wordIndex', 'text', 'start'] },
);

const payload = recordOf<RenderPayload>({
  videoPath: text(1),
  candidate: readCandidate,
  silenceTrimMode: oneOf(SILENCE_TRIM_MODES),
  speed: readSpeed,
  precisionWords: listOf(precisionWord),
  captionOffsetSeconds: limited(-1, 1, (seconds) => Math.round(seconds * 20) / 20),
  ...pictureFields,
  ...captionFields,
  title: readTitle,
  ...attachedFields,
  ...soundFields,
  bypassFrameCache: onlyTrue,
  previewMode: oneOf(['quick', 'segment', 'full'] as const),
  previewProfile: oneOf(['legacy'] as const),
});

/**
 * Called where a payload enters the core. An invalid value counts as absent, so its default applies, and a number
 * outside its range is limited. Anything but a record is an empty payload.
 */
export const readPayload = (sent: unknown): RenderPayload => payload(sent) ?? {};

/** Reads the payload of a request that may also be the payload itself. */
export const readPayloadIn = (request: unknown): RenderPayload =>
  readPayload(asRecord(asRecord(request)?.payload) ?? request);
