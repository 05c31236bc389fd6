import { Pages } from '../ui/pages/Pages.ts';
import { UserMapScreen } from './UserMapScreen.tsx';

/** The team map as a page of its own. */
export const MapPage = () => <UserMapScreen isSelected onBack={() => Pages.back()} />;
