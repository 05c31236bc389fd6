import { useValue } from '../../ui/useValue.ts';
import type { SignInFlow } from './SignInFlow.ts';
import type { SignInField } from './SignInState.ts';

/** Gives each field of a form its value, what is wrong with it, and where to put what is typed. */
export function useFields(flow: SignInFlow) {
  const { fields, problems } = useValue(flow.state);
  return (name: SignInField) => ({
    name,
    value: fields[name],
    error: problems[name],
    onValueChange: (value: string) => flow.set(name, value),
  });
}
