// Types of the pictures from which a design is read, shared by page and core.
import { asRecord } from '#shared/record.ts';

const REFERENCE_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp'] as const;
export const MAX_REFERENCE_IMAGES = 4;
const MAX_REFERENCE_IMAGE_CHARS = 1_200_000;

export interface ReferenceImage {
  mimeType: (typeof REFERENCE_IMAGE_TYPES)[number];
  /** Base64 without the prefix of a data address. */
  data: string;
}

export function isReferenceImage(value: unknown): value is ReferenceImage {
  const { mimeType, data } = asRecord(value) ?? {};
  return (
    REFERENCE_IMAGE_TYPES.some((type) => type === mimeType) &&
    typeof data === 'string' &&
    data.length >= 100 &&
    data.length <= MAX_REFERENCE_IMAGE_CHARS &&
    /^[A-Za-z0-9+/]+={0,2}$/.test(data)
  );
}

export const isReferenceImages = (value: unknown): value is ReferenceImage[] =>
  Array.isArray(value) &&
  value.length >= 1 &&
  value.length <= MAX_REFERENCE_IMAGES &&
  value.every(isReferenceImage);

export const dataUrlOf = ({ mimeType, data }: ReferenceImage) => `data:${mimeType};base64,${data}`;
