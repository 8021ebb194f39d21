import { HomeScreen } from './components/home/home-screen.tsx';

export function App() {
  return <HomeScreen />;
}
