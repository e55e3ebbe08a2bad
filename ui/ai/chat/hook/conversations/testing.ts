// For tests: what can wait in a chat, what people usually answer there, and how their chat can be set.
import { CHAT_TYPE_ORDER, DEFAULT_CHAT_TYPE } from '@/making/chat/modes'
import type { Situation } from '@/making/chat/reading'
import type { OpenCard } from '../cardInView'
import type { AIChatState } from '../types'

export type Settings = Pick<AIChatState, 'chatType' | 'aiVideos'> & {
  /** Its editor is open, and it isn't on the home page. */
  isOpen: boolean
}

export const NEW_USER: Settings = { chatType: DEFAULT_CHAT_TYPE, aiVideos: false, isOpen: true }

type Idle = 'empty' | 'film' | 'clips' | 'cut'
/** Each of them is a card in view, which has its role here. */
type OnCard = 'offer' | 'release'

/** How it comes that each of them waits. */
export const WAITS = {
  auto_gate: '> Ein Film über Wale',
  auto_review: '* ein Film zeigt seine Bilder',
  auto_blocked: '* das Videomodell läuft nicht',
  review_plan: '> Plane: Clip weg',
  turn_changes: '* KI schreibt einen Titel\n* ihr Titel wird von Hand geändert\n> Rückgängig',
  making: '> Ein Film über Wale\n> ja',
  cutting: '* Videos werden geschnitten',
  editing: '> Langsam: Titel gelb',
  asked: '> Ein Film über Wale\n> ja\n* fragt nach der Stimme',
  'asked by a cut': '* ein Schnitt fragt nach dem Tempo',
  stopped: '> Ein Film über Wale\n> ja\n> Stopp',
  refused: '> Ein Film über Wale\n> nein',
  'on hold': '> Langsam: Titel gelb\n> Musik leiser\n> Stopp',
  'behind a film': '> Ein Film über Wale\n> ja\n> am Ende soll Danke stehen',
  'two plans': '> Plane: Clip weg\n> Plane: ein Titel',
  'a plan under a price': '> Ein Film über Wale\n> Plane: Clip weg',
  'a film before an edit': '> Ein Film über Wale\n> ja\n> Stopp\n> Musik leiser',
} satisfies Record<Exclude<Situation['place'], Idle | OnCard> | OpenCard['role'], string> &
  Record<string, string>

/** What a careful model reads in an answer, by what its state says. */
const where =
  (offer: string, other = 'talk') =>
  (question: string) => ({
    // Who was asked something since answers that.
    want: /STATE: OFFER/.test(question) && !/said last: .*\?$/m.test(question) ? offer : other,
  })

export const ANSWERS: Record<string, object | ((question: string) => object)> = {
  ja: where('accept'),
  'passt scho': where('accept'),
  jawol: where('accept'),
  nein: where('decline'),
  'lass es': where('decline', 'stop'),
  'ruckgängig bitte': { want: 'edit' },
  zurück: where('decline', 'edit'),
  weiter: { want: 'continue' },
  'mach weida': { want: 'continue' },
  'stop!!': { want: 'stop' },
  'merci dir': { want: 'talk' },
  'nee, lieber die Musik leiser': { want: 'edit', when: 'instead' },
  'nur das erste': where('reorder', 'edit'),
  'ja beides': (question: string) => ({ ...where('accept')(question), all: true }),
}

export const SETTINGS: readonly Settings[] = CHAT_TYPE_ORDER.flatMap((chatType) =>
  [false, true].flatMap((aiVideos) => [true, false].map((isOpen) => ({ chatType, aiVideos, isOpen }))),
)

const wish = (about: string) => ({ want: 'film', about })

/** What a language model reads in words that aren't plain. */
export const READS: typeof ANSWERS = {
  ...ANSWERS,
  'Ein Film über Wale': wish('Wale'),
  'Ein Film über Haie': wish('Haie'),
  'danach ein Film über Haie': { ...wish('Haie'), when: 'later' },
  'Plane: Clip weg': { want: 'edit' },
  'Plane: ohne Clip': { want: 'edit' },
  'Plane: ein Titel': { want: 'edit' },
  'Plane mit diesem Video': { want: 'edit' },
  'Langsam: Titel gelb': { want: 'edit' },
  'Musik leiser': { want: 'edit' },
  'am Ende soll Danke stehen': { want: 'edit' },
  'ach doch, mach ihn': { want: 'accept' },
  'ne, haie doch nicht': { want: 'stop', film: 'danach ein Film über Haie' },
  'haun wir raus': { want: 'accept' },
  'ja genau so übernehmen': { want: 'accept' },
  'ja, aber den Titel rot': { want: 'accept', also: 'Titel rot' },
  'Titel rot': { want: 'edit' },
  'nee so nicht': { want: 'decline' },
  'viel zu teuer': { want: 'decline' },
  'nimm den bernd': { want: 'answer', choice: 'Bernd' },
  'stopp, lieber einen Film über Haie': { want: 'film', about: 'Haie', when: 'instead' },
  'doch kürzer': { want: 'reorder' },
  'Plane: nur ein Titel': { want: 'reorder' },
  'hoer jetzt auf': { want: 'stop' },
  'nee lass ma': { want: 'decline' },
  'na gut': { want: 'accept' },
  'hör mir auf damit': { want: 'stop' },
  'der zweite': { want: 'answer', choice: 'der zweite' },
  'ja, so': { want: 'accept' },
  // No answer that could be read.
  'was heißt einmalig': [],
}
/** What the assistant can't do itself. */
export const UNMET: Record<string, string> = { 'mach weida': 'continue', 'des war nix, zruck': 'undo' }
export const SAYS: Record<string, string> = {
  'womit hört er dann auf?': 'Mit dem Boot. Soll ich es so übernehmen?',
  'was kostet das genau?': '12,40 $, einmalig.',
  'soll da musik rein?': 'Soll ich dir Musik dazu suchen?',
}
