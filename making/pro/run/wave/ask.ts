import { clipText, counted, firstOf } from '@/common/basics'
import type { OwnClip } from '@/common/plan'
import type { NarrationQuestions } from '@/making/pro/assets/narration'
import type { RunPlanInput } from '@/making/pro/plan'
import { type CraftOption, craftQuestionBroker } from '@/making/runs'
import type { RunWork } from './work'

const MOST_LINES = 4
const LONGEST_LINE = 120

const named = (clips: readonly OwnClip[]) =>
  firstOf(
    clips.map(({ name, track }) => `„${name}“ (${track})`),
    MOST_LINES,
  )

const quoted = (lines: readonly string[]) =>
  lines
    .slice(0, MOST_LINES)
    .map((line) => `„${clipText(line, LONGEST_LINE)}“`)
    .join(', ') + (lines.length > MOST_LINES ? ' …' : '')

const AGAIN = {
  id: 'again',
  label: 'Neu planen lassen',
  detail: 'Das Gateway berechnet eine weitere Anfrage',
}

async function choose(
  { chat, runId, away }: RunWork,
  about: string,
  question: string,
  options: readonly CraftOption[],
) {
  chat.label(`Wartet auf deine Antwort ${about}`)
  const ask = { kind: 'choice', question, options, suggested: options[0]!.id } as const
  const answer = await away(() => craftQuestionBroker.ask(runId, ask))
  chat.label('')
  return answer?.optionId
}

/** What the user decides before a cut touches their project. Left to the run, nothing of theirs changes. */
export const planQuestions = (
  work: RunWork,
): Required<Pick<RunPlanInput, 'askUnread' | 'askNewCut' | 'askBlack' | 'askReplace' | 'askShorten'>> => ({
  async askNewCut() {
    const question = 'Im Film liegt schon ein Schnitt. Soll der neue an seine Stelle treten?'
    const answer = await choose(work, 'zum Schnittplan …', question, [
      { id: 'replace', label: 'Ersetzen', detail: 'Der Film besteht dann aus dem neuen Schnitt' },
      { id: 'append', label: 'Anhängen', detail: 'Der neue Schnitt folgt auf den alten' },
    ])
    return answer !== 'append'
  },
  async askBlack(lines) {
    if (work.mayBeBlack) return 'without'
    const unread = lines.length > 0 ? ` Niemand konnte lesen: ${quoted(lines)}` : ''
    const question = `In diesem Film ist kein einziges Bild zu sehen, man hört ihn nur.${unread} Wie soll es weitergehen?`
    const answer = await choose(work, 'zum Film …', question, [
      { id: 'stop', label: 'Lauf beenden', detail: 'Das Projekt bleibt, wie es ist' },
      ...(lines.length > 0 ? [AGAIN] : []),
      { id: 'without', label: 'Nur mit Ton', detail: 'Der Film bleibt schwarz' },
    ])
    work.mayBeBlack = answer === 'without'
    return answer === 'again' || answer === 'without' ? answer : 'stop'
  },
  async askReplace(clips, { isSilent }) {
    const voice = isSilent ? ' Bleibt es, hat der Film keinen Sprecher.' : ''
    const question = `Dem neuen Schnitt ist etwas von dir im Weg: ${named(clips)}. Darf er es ersetzen?${voice}`
    const answer = await choose(work, 'zu deinen eigenen Clips …', question, [
      { id: 'keep', label: 'Behalten', detail: 'Es bleibt an seiner Stelle im Film' },
      { id: 'replace', label: 'Ersetzen' },
    ])
    return answer === 'replace'
  },
  async askShorten(clips) {
    const question = `Über das Ende des neuen Schnitts geht etwas von dir hinaus: ${named(clips)}. Soll es mit ihm enden?`
    const answer = await choose(work, 'zu deinen eigenen Clips …', question, [
      { id: 'keep', label: 'So lassen', detail: 'Der Film geht dort ohne Bild weiter' },
      { id: 'shorten', label: 'Kürzen' },
    ])
    return answer === 'shorten'
  },
  async askUnread(lines, { isWhole = false } = {}) {
    const what = isWhole
      ? 'Den ganzen Schnittplan'
      : `${counted(lines.length, 'Zeile', 'Zeilen')} des Schnittplans`
    const question = `${what} kann niemand lesen: ${quoted(lines)} Wie soll es weitergehen?`
    const answer = await choose(work, 'zum Schnittplan …', question, [
      { id: 'stop', label: 'Lauf beenden', detail: 'Das Projekt bleibt, wie es ist' },
      AGAIN,
      ...(isWhole
        ? []
        : [{ id: 'without', label: 'Ohne sie schneiden', detail: 'Was sie sagen, fehlt im Film' }]),
    ])
    return answer === 'again' || answer === 'without' ? answer : 'stop'
  },
})

/** What the user decides about the voice of a film, above the chat's field. */
export const narrationQuestions = (work: RunWork): NarrationQuestions => ({
  async mayPay({ provider, characters, free }) {
    const count = characters.toLocaleString('de-DE')
    const question = `Darf ${provider} den Text sprechen? Die ${count} Zeichen kosten dort etwas.`
    const answer = await choose(work, 'zum Sprecher…', question, [
      { id: 'free', label: free ? `Nein, kostenlos mit ${free}` : 'Nein, nur kostenlose Stimmen' },
      { id: 'paid', label: `Ja, mit ${provider}` },
    ])
    return answer === 'paid'
  },
  async withHoles({ missing, total, reason }) {
    const why = reason && ` (${reason})`
    const question = `${missing} von ${total} Zeilen des Sprechers fehlen${why}. Wie soll es weitergehen?`
    const answer = await choose(work, 'zum Sprecher…', question, [
      { id: 'again', label: 'Noch einmal sprechen' },
      { id: 'go on', label: 'Ohne sie weiter' },
      { id: 'stop', label: 'Lauf beenden' },
    ])
    return answer === 'again' || answer === 'go on' ? answer : 'stop'
  },
})
