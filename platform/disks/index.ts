import { readlink, realpath } from 'node:fs/promises'
import { join, parse, resolve, sep } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { diskOf } from './mounts'

/** One that sleeps has to spin up first. */
const ANSWERS_WITHIN_MS = 10_000
const SOON_MS = 1000
const LINKS_COUNT_MS = 60_000
const MOST_LINKS = 40

/** Who asked a disk last. */
const turns = new Map<string, Promise<unknown>>()
/** Disks with a question that they should have answered long ago. */
const silent = new Set<string>()

const noAnswer = (disk: string) =>
  new Error(`Der Datenträger „${disk}“ antwortet nicht. Prüfe, ob er eingeschaltet und verbunden ist.`)

async function answerOf<T>(disk: string, ask: () => Promise<T>): Promise<T> {
  if (silent.has(disk)) throw noAnswer(disk)
  const answer = ask()
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      silent.add(disk)
      const isBack = () => silent.delete(disk)
      answer.then(isBack, isBack)
      fail(noAnswer(disk))
    }, ANSWERS_WITHIN_MS)
  })
  return Promise.race([answer, late]).finally(() => clearTimeout(timer))
}

/** Node has four threads for all files: a disk that doesn't answer keeps one of them. */
function inTurn<T>(disk: string | null, ask: () => Promise<T>): Promise<T> {
  if (!disk) return ask()
  const turn = (turns.get(disk) ?? Promise.resolve()).then(() => answerOf(disk, ask))
  const done = turn.then(
    () => {},
    () => {},
  )
  turns.set(disk, done)
  void done.then(() => turns.get(disk) === done && turns.delete(disk))
  return turn
}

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

async function diskBehind(path: string): Promise<string | null> {
  if (performance.now() - linksReadAt > LINKS_COUNT_MS) {
    links.clear()
    linksReadAt = performance.now()
  }
  let at = parse(path).root
  let ahead = partsOf(path)
  for (let followed = 0; ahead.length > 0 && followed < MOST_LINKS; ) {
    const next = join(at, ahead.shift()!)
    const target = links.has(next) ? links.get(next) : await linkAt(next)
    if (target === undefined) return diskOf(next)
    if (target === null) at = next
    else {
      const leadsTo = resolve(at, target)
      at = parse(leadsTo).root
      ahead = [...partsOf(leadsTo), ...ahead]
      followed++
    }
  }
  return diskOf(at)
}

/**
 * Asks the file system one short question about a path. Disks other than the system's own are asked one question at a
 * time: where one sleeps or has gone, only what is wanted from it waits, and fails after a while.
 */
export async function atDisk<T>(path: string, ask: () => Promise<T>): Promise<T> {
  return inTurn(await diskBehind(resolve(path)), ask)
}

/** The same for what somebody waits for who can do without: null also where the disk would have to wake up first. */
export const soonAtDisk = <T>(path: string, ask: () => Promise<T>): Promise<T | null> =>
  Promise.race([atDisk(path, ask), sleep(SOON_MS, null, { ref: false })]).catch(() => null)

/** The disk that a file or folder lies on; null for those of the system and the user's home, and for what is gone. */
export const diskAt = (path: string): Promise<string | null> =>
  atDisk(path, () => realpath(path).catch(() => null)).then((real) => real && diskOf(real))
