import { canBeHeardNow, type keptRecordsFor } from '@/making/analysis'
import type { ProFile } from '@/making/runs'
import type { RunChat } from '../progress'
import { analyseOwn } from '../turns/analyse'

type Kept = Awaited<ReturnType<typeof keptRecordsFor>>

const LOOK = {
  clip: 'Gesprochenes',
  running: 'Gesprochenes mitschreiben',
  each: 'Gesprochenes mitschreiben',
  done: 'Analyse — Gesprochenes',
  detail: 'Was in den Videos gesagt wird, war noch nicht bekannt.',
  optional: 'Der Schnitt wird ohne das Gesprochene geplant.',
  order: { vdm2: { only: ['asr'] } },
}

/** Has videos listened to that were analysed before anybody could hear what is said in them; all else is known. */
export async function withSpeech(
  kept: Kept,
  { reference, targets }: { reference: ProFile; targets: readonly ProFile[] },
  chat: RunChat,
): Promise<Kept> {
  const [files, known] = [
    [reference, ...targets],
    [kept.reference, ...kept.targets],
  ]
  const unheard: typeof files = []
  for (const [index, file] of files.entries()) {
    const one = known[index]
    // A video may be cut after itself.
    const isNew = unheard.every(({ path }) => path !== file.path)
    if (one && isNew && (await canBeHeardNow(one))) unheard.push(file)
  }
  if (unheard.length === 0) return kept
  const heard = await analyseOwn(unheard, LOOK, chat)
  const [first = null, ...others] = files.map(
    ({ path }, index) => heard?.[unheard.findIndex((file) => file.path === path)] ?? known[index] ?? null,
  )
  return { reference: first, targets: others }
}
