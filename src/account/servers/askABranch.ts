import axios from 'axios';
import { readObject } from '../../host/readers.ts';
import { TransportSecurityInterceptor } from '../../network/TransportSecurityInterceptor.ts';
import { withScheme } from '../../network/withScheme.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';

/**
 * What the sign-in page asks a server that nobody has chosen yet: the "data" of its answer, or null when it gave
 * none. An address typed with http is asked over https all the same.
 */
export async function askABranch(
  address: string,
  panelCode: string,
  path: string,
  params = {},
): Promise<Record<string, unknown> | null> {
  const code = panelCode.trim();
  const typed = withScheme(address);
  const origin = TransportSecurityInterceptor.isAllowed(typed) ? typed : typed.replace(/^http:/i, 'https:');
  try {
    const { data } = await axios.get<unknown>(`${origin.replace(/\/+$/, '')}/api/customer/v1${path}`, {
      params,
      headers: { Accept: 'application/json', ...(code && { [panelCodeHeader]: code }) },
      // Six seconds to reach the server, six for its answer.
      timeout: 12_000,
    });
    return readObject(readObject(data)?.data);
  } catch {
    // The address may still be half typed.
    return null;
  }
}
