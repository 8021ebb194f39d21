import { Component, type ReactNode } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { FAILURE_TEXTS } from './ko-places.ts';
import { goHome } from './place.ts';
import { reportFailure } from './report-failure.ts';

/** How much room there is for an error message. With "none", the failure is only logged. */
export type FailureForm = 'screen' | 'panel' | 'line' | 'none';

interface FailureBoundaryProps {
  name: string;
  form: FailureForm;
  children: ReactNode;
}

/** Shows an error message in place of children that throw, while the rest of the page keeps working. */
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
