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

async function answerOf<T>(disk: string, ask: () => Promise<T>): Promise<T> {
  if (silent.has(disk)) throw noAnswer(disk)
  const answer = begin(ask)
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
export function inTurn<T>(disk: string | null, ask: () => Promise<T>): Promise<T> {
  if (!disk || isAsking) return begin(ask)
  const turn = (turns.get(disk) ?? Promise.resolve()).then(() => answerOf(disk, ask))
  const done = turn.then(
    () => {},
    () => {},
  )
  turns.set(disk, done)
  void done.then(() => turns.get(disk) === done && turns.delete(disk))
  return turn
}
