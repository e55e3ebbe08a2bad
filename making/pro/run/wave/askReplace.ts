import { craftQuestionBroker } from '@/making/runs'
import type { RunWork } from './work'

const REPLACE = 'replace'

/** Whether clips that the user laid by hand may make room for a new cut. Left to the run, they stay. */
export async function mayReplace(work: RunWork, tracks: readonly string[]): Promise<boolean> {
  const { chat, runId } = work
  const names = tracks.map((name) => `„${name}“`).join(' und ')
  chat.label('Wartet auf deine Antwort zu deinen eigenen Clips …')
  const answer = await work.away(() =>
    craftQuestionBroker.ask(runId, {
      kind: 'choice',
      question: `Auf ${names} liegen Clips von dir. Darf der neue Schnitt sie ersetzen?`,
      options: [
        { id: 'keep', label: 'Behalten', detail: 'Der neue Schnitt liegt dahinter' },
        { id: REPLACE, label: 'Ersetzen' },
      ],
      suggested: 'keep',
    }),
  )
  chat.label('')
  return answer?.optionId === REPLACE
}
