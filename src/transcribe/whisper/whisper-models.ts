import type { ModelManifest } from '#kit/models/model-store.ts';

export interface WhisperModel extends ModelManifest {
  id: string;
}

const MIB = 1024 ** 2;
const GIB = 1024 ** 3;

/** Address of the published ggml files. Size and checksum are verified after the download. */
const MODEL_HOST = 'https://huggingface.co/ggerganov/whisper.cpp/resolve/main';

function whisperModel(id: string, rest: Omit<WhisperModel, 'id' | 'fileName' | 'url'>): WhisperModel {
  const fileName = `ggml-${id}.bin`;
  return { id, fileName, url: `${MODEL_HOST}/${fileName}`, ...rest };
}

/** All models support every language in `TRANSCRIBE_LANGUAGES` and share one vocabulary. */
export const WHISPER_MODELS = {
  'large-v3-turbo': whisperModel('large-v3-turbo', {
    sizeBytes: 1_624_555_275,
    sha256: '1fc70f774d38eb169993ac391eea357ef47c88757ef72ee5943879b7e8e2bc69',
    minTotalMemoryBytes: 8 * GIB,
    diskHeadroomBytes: GIB,
  }),
  'large-v3-turbo-q5_0': whisperModel('large-v3-turbo-q5_0', {
    sizeBytes: 574_041_195,
    sha256: '394221709cd5ad1f40c46e6031ca61bce88931e6e088c188294c6d5a55ffa7e2',
    minTotalMemoryBytes: 6 * GIB,
    diskHeadroomBytes: GIB,
  }),
  small: whisperModel('small', {
    sizeBytes: 487_601_967,
    sha256: '1be3a9b2063867b937e64e2ec7483364a79917e157fa98c5d94b5c1fffea987b',
    minTotalMemoryBytes: 4 * GIB,
    diskHeadroomBytes: 512 * MIB,
  }),
} as const satisfies Record<string, WhisperModel>;

interface Device {
  platform: string;
  arch: string;
  totalMemoryBytes: number;
}

/** Returns the best model that runs at an acceptable speed on this machine. */
export function pickModelForDevice({ platform, arch, totalMemoryBytes }: Device): WhisperModel {
  const appleSilicon = platform === 'darwin' && arch === 'arm64';
  if (appleSilicon || totalMemoryBytes >= 16 * GIB) return WHISPER_MODELS['large-v3-turbo'];
  return totalMemoryBytes >= 8 * GIB ? WHISPER_MODELS['large-v3-turbo-q5_0'] : WHISPER_MODELS.small;
}
