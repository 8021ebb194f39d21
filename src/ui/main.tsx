import './edition.ts';
import './all-features.ts';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { ignoreStrayClicks } from '#ui/kit/pointer/second-click.ts';
import { runStartUp } from '#ui/places/start-up.ts';
import { App } from './app.tsx';
import '#ui/theme/base.css';

function draw() {
  createRoot(document.getElementById('root')!).render(
    <StrictMode>
      <App />
    </StrictMode>,
  );
}

ignoreStrayClicks();
// This isn't awaited, because modules that are loaded during the start wait until this one has ended.
runStartUp().then(draw, draw);
