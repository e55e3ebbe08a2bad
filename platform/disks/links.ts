import { readlink } from 'node:fs/promises'
import { dirname, parse, resolve, sep } from 'node:path'
import { diskOf } from './mounts'
import { inTurn } from './turns'

const LINKS_COUNT_MS = 60_000
const MOST_LINKS = 40

/** Where the links lead that were met, and null for what is none. Only tells whose turn it is to be asked. */
const links = new Map<string, string | null>()
let linksReadAt = 0

/** Undefined where nothing is. */
async function linkAt(path: string): Promise<string | null | undefined> {
  const target = await inTurn(diskOf(path), () =>
    readlink(path).catch(({ code }) => (code === 'ENOENT' || code === 'ENOTDIR' ? undefined : null)),
  )
  if (target !== undefined) links.set(path, target)
  return target
}

const partsOf = (path: string) => path.slice(parse(path).root.length).split(sep).filter(Boolean)

/** Goes along a path, and asks where each part of it leads. */
function* follow(path: string): Generator<string, string, string | null | undefined> {
  let at = parse(path).root
  let ahead = partsOf(path)
  for (let followed = 0; ahead.length > 0 && followed < MOST_LINKS; ) {
    // Every question to the file system passes here: a path that is whole already needs no `join`.
    const next = (at.endsWith(sep) ? at : at + sep) + ahead.shift()
    const target = links.has(next) ? links.get(next) : yield next
    if (target === undefined) return next
    if (target === null) at = next
    else {
      const leadsTo = resolve(at, target)
      at = parse(leadsTo).root
      ahead = [...partsOf(leadsTo), ...ahead]
      followed++
    }
  }
  return at
}

export async function diskBehind(path: string): Promise<string | null> {
  if (performance.now() - linksReadAt > LINKS_COUNT_MS) {
    links.clear()
    linksReadAt = performance.now()
  }
  const way = follow(path)
  let step = way.next()
  while (!step.done) step = way.next(await linkAt(step.value))
  return diskOf(step.value)
}

/** As far as it is known without a question. A link itself lies where its folder does. */
export function knownDisk(path: string, isItself = false): string | null {
  const whole = resolve(path)
  const way = follow(isItself && links.get(whole) ? dirname(whole) : whole)
  let step = way.next()
  while (!step.done) step = way.next(null)
  return diskOf(step.value)
}
