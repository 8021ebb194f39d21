import { useAuth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { SERVER } from './ko-church.ts';

/** Why the church's server can't be used: null when it can, undefined while that is unknown. */
export function useServerLack(): 'none' | 'guest' | null | undefined {
  const state = useAuth();
  if (!state) return undefined;
  if (!state.recommendConfigured) return 'none';
  if (state.signedIn) return null;
  return state.loginConfigured ? 'guest' : 'none';
}

/**
 * Names a function that doesn't work without a server or a sign-in, such as "AI 가사 맞추기". Renders nothing when both are
 * available.
 */
export function ServerLine({ what }: { what: string }) {
  const lack = useServerLack();
  if (!lack) return null;
  return (
    <StatusRow text={SERVER[lack](what)}>
      {lack === 'guest' && <Button onClick={() => void answerRefusal('auth')}>{SERVER.signIn}</Button>}
    </StatusRow>
  );
}
