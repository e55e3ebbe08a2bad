import { inTime } from '@/common/async'

/** One that sleeps has to spin up first. */
const ANSWERS_WITHIN_MS = 15_000

/** Who asked a disk last. */
const turns = new Map<string, Promise<unknown>>()
/** Disks with a question that they should have answered long ago. */
const silent = new Set<string>()
/** Whose turn it is asks without waiting for another one. */
let isAsking = false

const noAnswer = (disk: string) =>
  new Error(`Der Datenträger „${disk}“ antwortet nicht. Prüfe, ob er eingeschaltet und verbunden ist.`)

function begin<T>(ask: () => Promise<T>): Promise<T> {
  isAsking = true
  try {
    return ask()
  } finally {
    isAsking = false
  }
}

const within = <T>(disk: string, answer: Promise<T>): Promise<T> =>
  inTime(answer, ANSWERS_WITHIN_MS, () => {
    throw noAnswer(disk)
  })

const nothing = () => {}

/** Whoever waits for a late answer to somebody else has not asked yet: it is waited for once more. */
async function giveTime(disk: string, over: Promise<void>) {
  await within(disk, over)
    .catch(() => within(disk, over))
    .catch(() => {
      silent.add(disk)
      void over.then(() => silent.delete(disk))
    })
}

/** Node has four threads for all files: a disk that doesn't answer keeps one of them. */
export function inTurn<T>(disk: string | null, ask: () => Promise<T>): Promise<T> {
  if (!disk || isAsking) return begin(ask)
  const asked = (turns.get(disk) ?? Promise.resolve()).then(() => {
    if (silent.has(disk)) throw noAnswer(disk)
    const answer = begin(ask)
    return { told: within(disk, answer), over: answer.then(nothing, nothing) }
  })
  const done = asked.then(({ over }) => giveTime(disk, over), nothing)
  turns.set(disk, done)
  void done.then(() => turns.get(disk) === done && turns.delete(disk))
  return asked.then(({ told }) => told)
}
