// Lists the operations that are declared, but whose work is still to come.
import { runnerImport } from 'vite';

const { module } = await runnerImport(new URL('../src/contract/index.ts', import.meta.url).pathname, { logLevel: 'error' });
const later = [...module.operationsOf(module.contract)].filter(([, operation]) => operation.later).map(([path]) => path);
console.log(`${later.join('\n')}\n${later.length} operations are still to come`);
