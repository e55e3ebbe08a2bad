// What a run of tests has shown: what failed, what is slow, and how long each file takes.
import { existsSync, readFileSync } from 'node:fs'
import { relative } from 'node:path'

const SLOWEST = 20
/** Seconds; what ends sooner does not change when a run ends. */
const WORTH_KEEPING = 2

/** Reads a report of Vitest; a run that wrote none has shown nothing. */
export function readResults(path, root) {
  const { testResults } = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : { testResults: [] }
  return testResults.map(({ name, message, startTime, endTime, assertionResults }) => ({
    name: relative(root, name).replaceAll('\\', '/'),
    seconds: Math.round((endTime - startTime) / 1000),
    // A file that could not be loaded fails without a failed test.
    fault: assertionResults.some(({ status }) => status === 'failed') ? '' : message,
    tests: assertionResults.map(({ fullName, status, duration, failureMessages }) => ({
      name: `${relative(root, name)}: ${fullName}`,
      seconds: (duration ?? 0) / 1000,
      status,
      faults: failureMessages,
    })),
  }))
}

export const countPassed = (files) =>
  files.flatMap(({ tests }) => tests).filter(({ status }) => status === 'passed').length

export const failuresOf = (files) =>
  files.flatMap(({ name, fault, tests }) => [
    ...(fault ? [`${name}\n${fault}`] : []),
    ...tests
      .filter(({ status }) => status === 'failed')
      .map((test) => `${test.name}\n${test.faults.join('\n')}`),
  ])

/** The slowest tests, and those that passed only when they were tried again, with what stopped them first. */
export function remarksOn(files) {
  const tests = files.flatMap((file) => file.tests)
  const slowest = tests.toSorted((a, b) => b.seconds - a.seconds).slice(0, SLOWEST)
  const again = tests.filter(({ status, faults }) => status === 'passed' && faults.length > 0)
  return [
    'The slowest tests:',
    ...slowest.map(({ name, seconds }) => `${seconds.toFixed(0).padStart(5)} s  ${name}`),
    again.length ? 'Passed at the second try only:' : 'No test needed a second try.',
    ...again.map(({ name, faults }) => `  ${name}\n    ${faults[0].split('\n')[0]}`),
  ].join('\n')
}

/** How long files take; one that failed, or was tried again, keeps its earlier time. */
export function secondsOf(files, known) {
  const isSound = ({ tests }) => tests.every(({ faults }) => faults.length === 0)
  const entries = files.map((file) => [file.name, isSound(file) ? file.seconds : known[file.name]])
  return Object.fromEntries(entries.filter(([, seconds]) => seconds >= WORTH_KEEPING).sort())
}
