import { join } from 'node:path';
import { asRecord } from '#shared/record.ts';
import type { ChurchStep } from '../church-ipc.ts';
import { createChurchMarkCache, MARK_FOLDER } from './mark-cache.ts';

export const registerProfile: ChurchStep = ({ deps, client }) => {
  const { registerHandle, userDataDir, supabaseUrl, mediaUrl } = deps;
  const marks = createChurchMarkCache({ dir: join(userDataDir, MARK_FOLDER), supabaseUrl });

  registerHandle('church:profile', async () => {
    const answer = await client.profile();
    if (!answer.ok) return answer;
    const address = answer.profile.churches[0]?.mark?.imageUrl;
    const markPath = address ? await marks.save(address) : null;
    return {
      ok: true,
      profile: { ...answer.profile, markPath, ...(markPath && { markUrl: mediaUrl(markPath) }) },
    };
  });

  registerHandle('church:sermons', (_, payload) => {
    const id = asRecord(payload)?.id ?? null;
    return id === null ? client.sermons() : client.sermon(id);
  });
};
