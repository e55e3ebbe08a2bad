import type { ChatRunRecord } from '@/making/chat/records'
import { keyOf } from '@/ui/settings'

/** What people press, or choose where they have taken the key away. */
export const undoKey = () => keyOf('edit.undo') || '„Rückgängig“'

export const revertNotices = () => ({
  no_run: `Kein Lauf aus dieser Sitzung, den ich zurücknehmen könnte — nutze ${undoKey()} bzw. den Verlauf.`,
  still_running: 'Der letzte Lauf läuft noch. Erst stoppen (Stop-Taste), dann /revert.',
  unchanged: 'Der letzte Lauf hat in der Zeitleiste nichts verändert — nichts zurückzunehmen.',
})

export function proDetachedNotice(project: NonNullable<ChatRunRecord['detachedProject']>): string {
  const name = project.name || project.id
  return `Der Pro-Modus hat ein eigenes Projekt ${name ? `„${name}“ ` : ''}angelegt — im offenen Projekt gibt es nichts zurückzunehmen.`
}

export const RESUME_NOTICES = {
  no_run: 'Kein Lauf in diesem Chat, den ich fortsetzen könnte.',
  still_running: 'Der letzte Lauf läuft noch.',
  finished:
    'Der letzte Lauf ist fertig — nichts fortzusetzen. Schreib einfach, was als Nächstes passieren soll.',
  no_auto: 'Der Auto-Lauf lässt sich hier nicht fortsetzen — sende den Prompt erneut.',
  pro_no_clips:
    'Die Videos des Pro-Laufs sind nicht mehr auffindbar — sende die Anfrage mit beiden Videos erneut.',
  no_pro: 'Der Pro-Lauf lässt sich hier nicht neu starten — sende die Anfrage mit beiden Videos erneut.',
} as const

export const NO_CHECKPOINT = 'Kein Zwischenstand gespeichert — der Lauf beginnt noch einmal von vorn.'
export const FILM_UNREADABLE =
  'Was von diesem Film schon fertig ist, lässt sich gerade nicht lesen. Versuche es gleich noch einmal. Schickst du den Auftrag neu, beginnt er von vorn.'
export const NO_CONVERSATION = 'Kein Gesprächsstand gespeichert — die Anfrage wird neu gestartet.'
export const PRO_GOES_ON =
  'Pro-Lauf geht weiter — was schon fertig ist, wird übernommen; nur der Rest wird gemacht.'
export const NO_PROJECT = 'Dieser Chat hat kein Projekt, in dem ich weitermachen könnte.'

export const missingVideo = (fileName: string) =>
  `„${fileName || 'Video'}“ liegt nicht mehr unter dem gespeicherten Pfad — Videos erneut anhängen.`

/** For the model, which sees the conversation so far. */
export const CONTINUE_INSTRUCTION =
  'Continue where you left off. Finish the previous instruction; do not repeat edits that already succeeded.'

interface UndoneTurn {
  prompt?: string
  alone?: boolean
  later?: readonly string[]
}

/** What an undo took back and what stayed. */
export function turnUndoNotice({ prompt = '', alone = true, later = [] }: UndoneTurn): string {
  const kept = later.map((text) => `„${text}“`).join(', ')
  const before = prompt ? `vor „${prompt}“` : 'vor dem letzten Schritt'
  if (!alone)
    return `Zurückgesetzt auf den Stand ${before}. Dieser Schritt hängt an späteren Änderungen, sie sind mit zurückgenommen${kept && `: ${kept}`}.`
  if (!kept) return `Zurückgesetzt auf den Stand ${before}.`
  const taken = prompt ? `„${prompt}“` : 'dieser Schritt'
  return `Nur ${taken} ist zurückgenommen. ${kept} ${later.length > 1 ? 'bleiben' : 'bleibt'}.`
}
