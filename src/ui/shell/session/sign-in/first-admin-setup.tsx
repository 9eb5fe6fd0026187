import { AtSign, Mail, ShieldCheck, UserRound } from 'lucide-react';
import { useState } from 'react';
import { toast } from '../../../kit/dialogs/toast.tsx';
import { useLocalAuth } from '../local-auth.tsx';
import { cloudEmail } from './cloud-bridge.ts';
import { setupProblem, usernameFrom } from './rules.ts';
import { AuthField, PasswordField, problem, SignInForm } from './sign-in-form.tsx';

/** The first thing that a new company sees. */
export function FirstAdminSetup() {
  const { setupAdmin } = useLocalAuth();
  const [typed, setTyped] = useState(() => ({ name: '', email: cloudEmail(), username: '', password: '', repeated: '' }));
  const [shown, setShown] = useState(false);
  const set = (field: keyof typeof typed) => (text: string) => setTyped(before => ({ ...before, [field]: text }));

  const create = async () => {
    const wrong = setupProblem(typed);
    if (wrong) return problem(wrong);
    const [display_name, email] = [typed.name.trim(), typed.email.trim()];
    const username = typed.username.trim() || usernameFrom(email);
    const answer = await setupAdmin({ username, display_name, email, password: typed.password });
    if (answer.ok) toast.success(`Welcome, ${display_name} — you are signed in as Administrator.`);
    return answer;
  };

  return (
    <SignInForm
      kicker={
        <>
          <ShieldCheck aria-hidden="true" /> First-Launch Setup
        </>
      }
      title="Create your Administrator account"
      text="This is the master account for your company. You can create more users (Estimators, PMs, Field, Accountants) from the User Management module after sign-in."
      send={create}
      label="Create Administrator"
      busyLabel="Creating account…"
    >
      <AuthField
        label="Full Name"
        hint="e.g. Marie Tremblay"
        icon={<UserRound aria-hidden="true" />}
        autoFocus
        autoComplete="name"
        value={typed.name}
        onChange={set('name')}
      />
      <AuthField
        label="Email"
        hint="You'll use this to sign in"
        icon={<Mail aria-hidden="true" />}
        type="email"
        autoComplete="email"
        placeholder="marie@yourcompany.ca"
        value={typed.email}
        onChange={set('email')}
      />
      <AuthField
        label="Username (optional)"
        hint="Leave blank to use your email — handy as a short login alias"
        icon={<AtSign aria-hidden="true" />}
        autoComplete="off"
        spellCheck={false}
        placeholder={typed.email.trim() ? usernameFrom(typed.email) : 'marie'}
        value={typed.username}
        onChange={text => set('username')(text.replace(/\s/g, ''))}
      />
      <div className="auth-pair">
        <PasswordField
          label="Password"
          hint="Minimum 8 characters"
          autoComplete="new-password"
          shown={shown}
          onShow={setShown}
          value={typed.password}
          onChange={set('password')}
        />
        <PasswordField
          label="Confirm Password"
          hint="Keep it safe: only a second administrator can reset it"
          autoComplete="new-password"
          shown={shown}
          value={typed.repeated}
          onChange={set('repeated')}
        />
      </div>
    </SignInForm>
  );
}
