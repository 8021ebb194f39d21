import { SignInPrompt } from '#ui/features/intake/sign-in-prompt.tsx';
import { SourceIntake } from '#ui/features/intake/source-intake.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import styles from './home.module.css';
import { intake, signInGate } from './home-store.ts';
import { LONG_HOME } from './ko-home.ts';

export function LongScreen() {
  const isOver = useFileDrop(intake.dropFile);
  return (
    <div className={styles.start}>
      <h1>{LONG_HOME.title}</h1>
      <SourceIntake intake={intake} isOver={isOver} />
      <p className={styles.about}>{LONG_HOME.about}</p>
      <SignInPrompt gate={signInGate} />
    </div>
  );
}
