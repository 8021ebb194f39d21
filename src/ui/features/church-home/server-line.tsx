import { useAuth } from '#ui/features/sign-in/auth-store.ts';
import { answerRefusal } from '#ui/features/sign-in/sheets.ts';
import { Button } from '#ui/kit/button.tsx';
import { StatusRow } from '#ui/kit/status-row.tsx';
import { SERVER } from './ko-church.ts';

/** What keeps the church's server out of reach: null when nothing does, undefined until that is known. */
export function useServerLack(): 'none' | 'guest' | null | undefined {
  const state = useAuth();
  if (!state) return undefined;
  if (!state.recommendConfigured) return 'none';
  if (state.signedIn) return null;
  return state.loginConfigured ? 'guest' : 'none';
}

/** One line on what is off without a server or a sign-in, such as "AI 가사 맞추기". Nothing while both are there. */
export function ServerLine({ what }: { what: string }) {
  const lack = useServerLack();
  if (!lack) return null;
  return (
    <StatusRow text={SERVER[lack](what)}>
      {lack === 'guest' && <Button onClick={() => void answerRefusal('auth')}>{SERVER.signIn}</Button>}
    </StatusRow>
  );
}
