import { isAbsolute } from 'node:path'
import { PATH_ARGUMENTS } from '@/host/bridge/contract/paths'
import { validatePath } from '@/host/paths'

const isAddress = (text: string) => /^(https?|data|blob):/i.test(text)

/** Others would lead the system elsewhere than to what is checked: ".." behind a link, or "file:/etc" for FFmpeg. */
const isPlain = (path: string) => isAbsolute(path) && !/[\\/]\.\.([\\/]|$)/.test(path)

async function check(value: unknown, steps: readonly string[]): Promise<void> {
  if (value === undefined || value === null || value === '') return
  const [step, ...rest] = steps
  if (step === undefined) {
    // What is no text or names a web address is refused or loaded by the handler, as it says itself.
    if (typeof value !== 'string' || isAddress(value)) return
    if (!isPlain(value)) throw new Error(`Access denied: „${value}“ is no whole path`)
    await validatePath(value)
  } else if (step === '[]') {
    if (Array.isArray(value)) for (const entry of value) await check(entry, rest)
  } else if (typeof value === 'object') await check((value as Record<string, unknown>)[step], rest)
}

const places = new Map<string, string[][]>(
  Object.entries(PATH_ARGUMENTS).map(([message, list]) => [
    message,
    list.map((place) => place.replaceAll('[]', '.[]').split('.')),
  ]),
)

/** Fails for a request that names a file or folder which pages may not use. */
export async function checkPathArguments(message: string, args: readonly unknown[]) {
  for (const [index, ...steps] of places.get(message) ?? []) await check(args[Number(index)], steps)
}
