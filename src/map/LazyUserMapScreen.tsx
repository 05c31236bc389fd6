import { shownTab } from '../navigation/shownTab.ts';
import { LoadingView } from '../ui/elements/LoadingView.tsx';
import { PartDidNotLoad } from '../ui/elements/PartDidNotLoad.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import { useValue } from '../ui/useValue.ts';

const code = new LaterCode(() => import('./UserMapScreen.tsx'));

/** The map tab. Its code comes when it is first shown. */
export function LazyUserMapScreen() {
  const isSelected = useValue(shownTab) === 'map';
  return (
    <WhenLoaded later={code} meanwhile={<LoadingView />} whenLate={<PartDidNotLoad />}>
      {({ UserMapScreen }) => <UserMapScreen isSelected={isSelected} />}
    </WhenLoaded>
  );
}
