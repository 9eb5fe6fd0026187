import type { LocalSession } from '../../../../contract/accounts.ts';
import { api } from '../../../api.ts';
import { stored } from '../../../kit/data/stored.ts';
import { hostedSession } from './hosted-backend.ts';

/** The e-mail address of the cloud account last signed in on this computer. */
export const cloudEmail = (): string => stored.get('tsl_cloud_email', '').trim();

/** Signs in locally with an existing hosted-backend session. A refusal is silent: the sign-in screen shows instead. */
export async function sessionByEmail(): Promise<LocalSession | null> {
  const email = cloudEmail();
  if (!email) return null;
  try {
    const accessToken = (await hostedSession())?.access_token;
    if (!accessToken) return null;
    let answer = await api.localAuth.cloudBridge({ email, accessToken });
    if (!answer.ok && answer.error === 'NO_LOCAL_USER') answer = await api.localAuth.cloudProvision({ email, accessToken });
    return answer.ok ? answer.session : null;
  } catch {
    return null;
  }
}
