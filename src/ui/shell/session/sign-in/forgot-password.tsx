import { Mail } from 'lucide-react';
import { useState } from 'react';
import { isEmail } from '../../../../rules/values/text.ts';
import { api } from '../../../api.ts';
import { toast } from '../../../kit/dialogs/toast.tsx';
import { type SignedIn, useLocalAuth } from '../local-auth.tsx';
import { hostedSession, sendEmailCode, verifyEmailCode } from './hosted-backend.ts';
import { MIN_PASSWORD_LENGTH } from './rules.ts';
import { AuthField, PasswordField, problem, SignInForm } from './sign-in-form.tsx';

const CODE_LENGTH = 6;

/** Resets the password after the user has entered a code sent to their e-mail address. */
export function ForgotPassword({ initialEmail, onDone }: { initialEmail: string; onDone: () => void }) {
  const { login } = useLocalAuth();
  const [step, setStep] = useState<'email' | 'code' | 'password'>('email');
  const [typed, setTyped] = useState(initialEmail);
  const [code, setCode] = useState('');
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [shown, setShown] = useState(false);
  const email = typed.trim();

  const sendCode = async (): Promise<SignedIn> => {
    if (!isEmail(email)) return problem('INVALID_EMAIL');
    const sent = await sendEmailCode(email);
    if (sent.ok) {
      toast.success(`Code sent to ${email}`);
      setStep('code');
    }
    return sent;
  };

  const verifyCode = async (): Promise<SignedIn> => {
    if (code.length !== CODE_LENGTH || !(await verifyEmailCode({ email, token: code })).ok) return problem('INVALID_CODE');
    setStep('password');
    return { ok: true };
  };

  const setNewPassword = async (): Promise<SignedIn> => {
    if (password.length < MIN_PASSWORD_LENGTH) return problem('PASSWORD_TOO_SHORT');
    if (password !== repeated) return problem('PASSWORD_MISMATCH');
    const accessToken = (await hostedSession())?.access_token;
    if (!accessToken) return problem('CLOUD_SESSION_INVALID');
    const answer = await api.localAuth.resetViaEmail({ email, accessToken, new_password: password });
    if (!answer.ok) return { ...answer, error: answer.error || 'RESET_FAILED' };
    toast.success('Password changed');
    await api.localAuth.clearCredentials().catch(() => {});
    if (!(await login({ identifier: email, password })).ok) onDone();
    return { ok: true };
  };

  const steps = {
    email: {
      title: 'Reset password',
      text: 'Enter your account email. We will send you a 6-digit code.',
      send: sendCode,
      label: 'Send code',
      busyLabel: 'Sending…',
      fields: (
        <AuthField
          label="Email"
          icon={<Mail aria-hidden="true" />}
          type="email"
          autoFocus
          autoComplete="email"
          placeholder="you@yourcompany.ca"
          value={typed}
          onChange={setTyped}
        />
      ),
    },
    code: {
      title: 'Check your email',
      text: `Enter the 6-digit code sent to ${email}.`,
      send: verifyCode,
      label: 'Verify code',
      busyLabel: 'Checking…',
      fields: (
        <AuthField
          label="6-digit code"
          className="auth-code"
          autoFocus
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="123456"
          value={code}
          onChange={text => setCode(text.replace(/\D/g, '').slice(0, CODE_LENGTH))}
        />
      ),
    },
    password: {
      title: 'Set a new password',
      text: 'Choose a new password with at least 8 characters.',
      send: setNewPassword,
      label: 'Save and sign in',
      busyLabel: 'Saving…',
      fields: (
        <>
          <PasswordField
            label="New password"
            autoFocus
            autoComplete="new-password"
            shown={shown}
            onShow={setShown}
            value={password}
            onChange={setPassword}
          />
          <PasswordField label="Confirm new password" autoComplete="new-password" shown={shown} value={repeated} onChange={setRepeated} />
        </>
      ),
    },
  };
  const { fields, ...form } = steps[step];

  return (
    <SignInForm
      key={step}
      kicker="Forgot password"
      {...form}
      below={(busy, run) => (
        <>
          <p className="auth-more">
            {step === 'code' && (
              <button type="button" className="link" disabled={busy} onClick={() => run(sendCode)}>
                Send a new code
              </button>
            )}
            <button type="button" className="link" onClick={onDone}>
              Back to sign in
            </button>
          </p>
          <p className="auth-note">No access to the email? Ask your company administrator to reset it from User Management.</p>
        </>
      )}
    >
      {fields}
    </SignInForm>
  );
}
