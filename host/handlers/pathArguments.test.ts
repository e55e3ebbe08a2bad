/*
 * Proves that requests naming paths outside the permitted folders fail before their handler runs,
 * and that the list of path arguments is complete. The first half sends bad paths through
 * checkPathArguments and runHandler, with a temporary folder as the permitted place. The last test
 * reads the source text of the contract, picks out messages whose types name a path, and compares
 * them with PATH_ARGUMENTS. Handlers live in one table for the whole module, so a test that
 * registers one replaces what stood there.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { members } from '@/host/bridge'
import { PATH_ARGUMENTS } from '@/host/bridge/contract/paths'
import { handleJob } from './jobs'
import { checkPathArguments } from './pathArguments'
import { handle, runHandler, type Sender } from './registry'

const folder = mkdtempSync(join(tmpdir(), 'zq-paths-'))
// The link lies in a permitted folder but leads out of it, so a check of the path's text alone
// would let `link/passwd` pass.
symlinkSync('/etc', join(folder, 'link'))
afterAll(() => rmSync(folder, { recursive: true }))

const OUTSIDE = [
  ...['/etc/passwd', join(folder, 'link/passwd')],
  ...['file:/etc/passwd', 'concat:/etc/passwd', `${folder}/link/../passwd`],
]

/** Arguments with a path at one place, and nothing else. */
function argumentsWith(place: string, path: string): unknown[] {
  // Builds the value from the inside out: "0.files[]" becomes the steps "0", "files", "[]", so the
  // path is wrapped as `[path]`, then as `{ files: [path] }`, and lands in argument 0.
  const [index, ...steps] = place.replaceAll('[]', '.[]').split('.')
  const value = steps.reduceRight<unknown>(
    (inner, step) => (step === '[]' ? [inner] : { [step]: inner }),
    path,
  )
  const args: unknown[] = []
  // Places before the index stay empty and read as undefined, which the check skips.
  args[Number(index)] = value
  return args
}

test.each(
  Object.entries(PATH_ARGUMENTS).flatMap(([message, places]) => places.map((place) => [message, place])),
)('%s refuses a path outside at %s, through a link too', async (message, place) => {
  for (const path of OUTSIDE)
    await expect(checkPathArguments(message!, argumentsWith(place!, path))).rejects.toThrow('Access denied')
})

test('a refused request reaches no handler, and says so', async () => {
  const sender = {} as Sender
  handle('cache:clear', () => {
    throw new Error('reached')
  })
  // A plain request turns the refusal into a record, so the promise resolves; the permitted folder
  // below does reach the handler and its error.
  expect(await runHandler(sender, 'cache:clear', [OUTSIDE[1]])).toMatchObject({
    success: false,
    error: expect.stringContaining('Access denied'),
  })
  await expect(runHandler(sender, 'cache:clear', [folder])).rejects.toThrow('reached')
  // handleJob marks the message as one with a bare result, so the same refusal must reject. The
  // path sits in the second argument, since a job's key comes first.
  handleJob('motion:camera', async () => ({}) as never)
  const refused = runHandler(sender, 'motion:camera', ['key', { path: OUTSIDE[1] }])
  await expect(refused, 'of a job, every answer counts as its result').rejects.toThrow('Access denied')
})

test('requests begin in the order in which they came, also where one names a path and the next none', async () => {
  const begun: string[] = []
  handle('cache:clear', () => void begun.push('save') as never)
  handle('job:cancel', () => void begun.push('close'))
  const sender = {} as Sender
  // The check of a path waits for the disk, while a request without one has nothing to wait for.
  // Without the queue in runHandler both "close" entries could overtake the saves.
  const order = ['cache:clear', 'job:cancel', 'cache:clear', 'job:cancel']
  await Promise.all(order.map((message) => runHandler(sender, message, [folder])))
  expect(begun).toEqual(['save', 'close', 'save', 'close'])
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

/** `projectPath: string`, `path: string` and `paths: string[]`, also as fields. */
const NAMES_PATH = /\b(\w*(Path|Dir)|path)s?\??: (readonly )?string/

/** What stands in the first brackets of a text. */
function bracketed(text: string) {
  // Counts the three kinds of brackets alike and leaves out the last closing one: `<(path: string)
  // => void>` gives `(path: string`.
  let depth = 0
  const from = text.search(/[([{]/)
  for (let at = from; at < text.length; at++) {
    if ('([{'.includes(text[at]!)) depth++
    if (')]}'.includes(text[at]!) && --depth === 0) return text.slice(from, at)
  }
  return ''
}

/** The requests and jobs of the contract by their messages, with the types that they take. */
function declaredIn(source: string): [message: string, taken: string][] {
  // Message prefixes by the indentation of their members: a family indented by 2 serves the
  // declarations indented by 4.
  const families = new Map<number, string>()
  // The pattern only looks ahead, so each cut falls before a declaration and the text of that line
  // stays in its part.
  return source.split(/^(?= *(?:(?:export )?const )?\w+(?: =|:) (?:\w+[<(]))/m).flatMap((part) => {
    const [, indent = '', name = '', kind] =
      /^( *)(?:(?:export )?const )?(\w+)(?: =|:) (\w+)/.exec(part) ?? []
    if (kind === 'family') families.set(indent.length + 2, /'([^']+)'/.exec(part)![1]!)
    if (!['request', 'packedRequest', 'job'].includes(kind!)) return []
    // A message written out in the call goes before the name of the property.
    const own = />\(\s*'([^']+)',?\s*\)/.exec(part)?.[1] ?? name
    // A job is judged by its input alone; paths in its progress or result are no arguments.
    const taken = /\binput:([\s\S]*?)\bprogress:/.exec(part)?.[1] ?? bracketed(part.slice(part.indexOf('<')))
    return [[`${families.get(indent.length)}${own}`, taken]]
  })
}

const messagesIn = (table: object): string[] =>
  Object.values(table).flatMap((entry) => {
    // An entry without a kind of its own is a nested group, so the search goes down into it.
    if (typeof entry.kind !== 'string') return messagesIn(entry)
    return ['request', 'job'].includes(entry.kind) ? entry.message : []
  })

test('every request and job that takes a path is in the list', () => {
  const folder = join(import.meta.dirname, '../bridge/contract')
  const declared = readdirSync(folder).flatMap((name) => declaredIn(readFileSync(join(folder, name), 'utf8')))
  const known = new Set(declared.map(([message]) => message))
  // Guards the text search itself: a declaration that it failed to recognise would otherwise drop
  // out of the comparison below unnoticed.
  expect(messagesIn(members).filter((message) => !known.has(message))).toEqual([])
  const missing = declared
    .filter(([message, taken]) => NAMES_PATH.test(taken) && !FREE.has(message))
    .map(([message]) => message)
    .filter((message) => !Object.hasOwn(PATH_ARGUMENTS, message))
  expect(missing).toEqual([])
})
