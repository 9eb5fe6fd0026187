/*
 * Runs a second service in a child process and calls its methods on request from the parent. A
 * start message must come first, since it creates the service that later calls use.
 */
import { seedCompany } from '../../src/service/seeds/company.ts';
import { signIn, startService, type TestService } from './service.ts';

type Method = (...args: unknown[]) => Promise<unknown>;
let service: TestService;

async function answer({ start, calls, at }: { start?: true; calls: [string, ...unknown[]][]; at: number }): Promise<unknown> {
  if (start) {
    service = await startService({ userData: process.argv[2], signedIn: false });
    seedCompany();
    service.window.connection.token = signIn('admin', 'second');
    return undefined;
  }
  // Blocks until the given clock time, so calls in separate processes can begin together.
  while (Date.now() < at);
  const answers: unknown[] = [];
  for (const [method, ...args] of calls) {
    const called = method.split('.').reduce<unknown>((found, name) => (found as Record<string, unknown>)[name], service.api) as Method;
    answers.push(await called(...args));
  }
  return answers;
}

process.on('message', request => {
  answer(request as never).then(
    result => process.send!({ answer: result ?? null }),
    error => process.send!({ error: String(error.stack) }),
  );
});
// Sent after the listener is in place, to tell the parent it can begin.
process.send!({ answer: null });
