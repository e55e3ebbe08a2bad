import { counted } from '@/common/basics'
import type { RunPlanInput } from '@/making/pro/plan'
import { type CraftOption, craftQuestionBroker } from '@/making/runs'
import type { RunWork } from './work'

const named = (tracks: readonly string[]) => tracks.map((name) => `„${name}“`).join(' und ')
const MOST_LINES = 4

/** What the user decides before a cut touches their project. Left to the run, nothing of theirs changes. */
export function planQuestions({
  chat,
  runId,
  away,
}: RunWork): Required<Pick<RunPlanInput, 'askUnread' | 'askReplace' | 'askShorten'>> {
  async function choose(label: string, question: string, options: readonly CraftOption[]) {
    chat.label(`Wartet auf deine Antwort ${label} …`)
    const ask = { kind: 'choice', question, options, suggested: options[0]!.id } as const
    const answer = await away(() => craftQuestionBroker.ask(runId, ask))
    chat.label('')
    return answer?.optionId
  }
  return {
    async askReplace(tracks, { isSilent }) {
      const voice = isSilent ? ' Bleiben sie, hat der Film keinen Sprecher.' : ''
      const question = `Auf ${named(tracks)} liegen Clips von dir. Darf der neue Schnitt sie ersetzen?${voice}`
      const answer = await choose('zu deinen eigenen Clips', question, [
        { id: 'keep', label: 'Behalten', detail: 'Der neue Schnitt liegt dahinter' },
        { id: 'replace', label: 'Ersetzen' },
      ])
      return answer === 'replace'
    },
    async askShorten(tracks) {
      const question = `Auf ${named(tracks)} gehen Clips von dir über das Ende des neuen Schnitts hinaus. Sollen sie mit ihm enden?`
      const answer = await choose('zu deinen eigenen Clips', question, [
        { id: 'keep', label: 'So lassen', detail: 'Der Film geht dort ohne Bild weiter' },
        { id: 'shorten', label: 'Kürzen' },
      ])
      return answer === 'shorten'
    },
    async askUnread(lines) {
      const shown = lines.slice(0, MOST_LINES).map((line) => `„${line}“`)
      const more = lines.length > MOST_LINES ? ' …' : ''
      const question = `${counted(lines.length, 'Zeile', 'Zeilen')} des Schnittplans kann niemand lesen: ${shown.join(', ')}${more} Wie soll es weitergehen?`
      const answer = await choose('zum Schnittplan', question, [
        { id: 'stop', label: 'Lauf beenden', detail: 'Das Projekt bleibt, wie es ist' },
        { id: 'again', label: 'Neu planen lassen', detail: 'Das Gateway berechnet eine weitere Anfrage' },
        { id: 'without', label: 'Ohne sie schneiden', detail: 'Was sie sagen, fehlt im Film' },
      ])
      return answer === 'again' || answer === 'without' ? answer : 'stop'
    },
  }
}
