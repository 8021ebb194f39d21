import './steady-storage.ts';
import './edition.ts';
import './all-features.ts';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { runStartUp } from '#ui/places/start-up.ts';
import { App } from './app.tsx';
import '#ui/theme/base.css';

await runStartUp();
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <App />
  </StrictMode>,
);
