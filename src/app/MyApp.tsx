import '../ui/texts/homeTexts.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';

export default function MyApp() {
  return (
    <PageBackground>
      <main>Corvane</main>
    </PageBackground>
  );
}
