import { Component, type ReactNode } from 'react';
import { Button } from '#ui/kit/button.tsx';
import { PanelState } from '#ui/kit/panel.tsx';
import { FAILURE_TEXTS } from './ko-places.ts';
import { goHome } from './place.ts';
import { reportFailure } from './report-failure.ts';

/** How much room there is to tell of a failure. What floats over other things has none: only the log hears of it. */
export type FailureForm = 'screen' | 'panel' | 'line' | 'none';

interface FailureBoundaryProps {
  /** For the log. */
  name: string;
  form: FailureForm;
  children: ReactNode;
}

/** What throws inside it is replaced by a line that says so; the rest of the page lives on. */
export class FailureBoundary extends Component<FailureBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    reportFailure(`view ${this.props.name}`, error);
  }

  override render() {
    const { form, children } = this.props;
    if (!this.state.hasFailed) return children;
    if (form === 'none') return null;
    const { title, next, retry, home } = FAILURE_TEXTS;
    const again = () => this.setState({ hasFailed: false });
    if (form === 'line')
      return (
        <Button kind="quiet" title={retry} onClick={again}>
          <span role="alert">{title}</span>
        </Button>
      );
    const action = form === 'screen' ? { label: home, onClick: goHome } : { label: retry, onClick: again };
    return <PanelState kind="failed" title={title} text={next} action={action} />;
  }
}
