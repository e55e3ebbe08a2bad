import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { PATH_ARGUMENTS } from '@/host/bridge/contract/paths'
import { checkPathArguments } from './pathArguments'

const OUTSIDE = '/etc/passwd'

/** Arguments with a path at one place, and nothing else. */
function argumentsWith(place: string, path: string): unknown[] {
  const [index, ...steps] = place.replaceAll('[]', '.[]').split('.')
  const value = steps.reduceRight<unknown>(
    (inner, step) => (step === '[]' ? [inner] : { [step]: inner }),
    path,
  )
  const args: unknown[] = []
  args[Number(index)] = value
  return args
}

test.each(
  Object.entries(PATH_ARGUMENTS).flatMap(([message, places]) => places.map((place) => [message, place])),
)('%s refuses a path outside at %s', (message, place) => {
  expect(() => checkPathArguments(message!, argumentsWith(place!, OUTSIDE))).toThrow('Access denied')
})

/** Their targets are the user's own choice, asked for in a dialog. */
const FREE = new Set([
  'remote:jobDesk',
  'export:timeline',
  'export:audio',
  'export:preview',
  'export:stillFrame',
  'export:wysiwyg',
])

test('every request that takes a path is in the list', () => {
  const folder = join(import.meta.dirname, '../bridge/contract')
  const source = readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n')
  const requests = [
    ...source.matchAll(/(?:request|packedRequest|job)\(\s*'([^']+)',\s*of<\s*\(([\s\S]*?)\)\s*=>/g),
  ]
  expect(requests.length).toBeGreaterThan(150)
  const missing = requests
    .filter(
      ([, message, parameters]) => /\w*(Path|Dir)\??:\s*string/.test(parameters!) && !FREE.has(message!),
    )
    .map(([, message]) => message)
    .filter((message) => !Object.hasOwn(PATH_ARGUMENTS, message!))
  expect(missing).toEqual([])
})
