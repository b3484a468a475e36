import { type Bench, inBrowser, repeat } from './bench.ts'

export const logBenches: Bench[] = [
  { name: 'log line in the window', aim: 'under 0.1', text: '' },
  { name: 'log line of 4000 characters', aim: 'under 0.3', text: 'key=value '.repeat(400) },
].map(({ name, aim, text }) => ({
  name,
  unit: 'ms',
  aim,
  run: () =>
    inBrowser(
      ({ window }) => repeat(5, () => window.evaluate(`testLog.cost(500, '${text}')`) as Promise<number>),
      'tests/log_window.ts',
    ),
}))
