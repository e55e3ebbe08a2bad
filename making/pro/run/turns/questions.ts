import type { NarrationQuestions } from '@/making/pro/assets/narration'
import { type CraftOption, craftQuestionBroker } from '@/making/runs'
import type { RunWork } from '../wave/work'

/** What the user decides about the voice of a film, above the chat's field. */
export function narrationQuestions({ chat, runId, away }: RunWork): NarrationQuestions {
  async function choose(question: string, options: readonly CraftOption[]): Promise<string | null> {
    chat.label('Wartet auf deine Antwort zum Sprecher…')
    const ask = { kind: 'choice', question, options, suggested: options[0]!.id } as const
    const answer = await away(() => craftQuestionBroker.ask(runId, ask))
    chat.label('')
    return answer?.optionId ?? null
  }
  return {
    async mayPay({ provider, characters, free }) {
      const count = characters.toLocaleString('de-DE')
      const question = `Darf ${provider} den Text sprechen? Die ${count} Zeichen kosten dort etwas.`
      const answer = await choose(question, [
        { id: 'free', label: free ? `Nein, kostenlos mit ${free}` : 'Nein, nur kostenlose Stimmen' },
        { id: 'paid', label: `Ja, mit ${provider}` },
      ])
      return answer === 'paid'
    },
    async withHoles({ missing, total, reason }) {
      const why = reason && ` (${reason})`
      const question = `${missing} von ${total} Zeilen des Sprechers fehlen${why}. Wie soll es weitergehen?`
      const answer = await choose(question, [
        { id: 'again', label: 'Noch einmal sprechen' },
        { id: 'go on', label: 'Ohne sie weiter' },
        { id: 'stop', label: 'Lauf beenden' },
      ])
      return answer === 'again' || answer === 'go on' ? answer : 'stop'
    },
  }
}
