import type { AxiosResponse } from 'axios';
import { readObject } from '../../host/readers.ts';

export const passwordDue = 'password_change_required';

/** Whatever was asked, the server first wants the person to choose a new password. */
export const wantsANewPassword = ({ status, data }: AxiosResponse<unknown>): boolean =>
  status === 403 && readObject(readObject(data)?.error)?.code === passwordDue;
