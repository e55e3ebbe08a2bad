import { withBothEnds } from '@/common/basics'

/** What is there when somebody writes. */
export interface Situation {
  place: keyof typeof PLACES
  /** What the film that is made, was stopped or is offered was ordered with, or what the offer says. */
  about?: string
  /** What lies there beside a film that was stopped. */
  beside?: 'film' | 'clips' | 'cut'
  /** What the assistant said last, where they may answer it. */
  said?: string
  question?: string
  choices?: readonly string[]
  /** What they have asked for besides, and is not begun yet. */
  waiting?: readonly string[]
  /** The films of the project, where there are several. */
  films?: readonly string[]
  /** The series that can go on. */
  series?: readonly string[]
  /** "KI-Videos" is on. */
  makesFilms?: boolean
}

const PLACES = {
  empty: 'EMPTY: an empty project; nothing was made yet',
  film: 'FILM: a finished generated film is there',
  clips: "OWN CLIPS: the user's own clips lie on the timeline",
  cut: "OWN CUT: the user's own videos were cut in this chat",
  making: 'MAKING: a film is being made',
  cutting: "MAKING: the user's own videos are being cut",
  editing: 'MAKING: the assistant works at their last wish',
  stopped: 'STOPPED: a film was stopped or interrupted',
  refused:
    'OFFER: they have just refused this film at its price; "accept" if they want it after all, "continue" if what was stopped before it shall go on',
  asked: 'ASKED: a run waits for the answer to a question',
  offer: 'OFFER: something waits for their yes before it begins',
  release: 'OFFER: pictures or the script of their film wait for their yes before it goes on',
} as const

/** More of an order would only hold up the model. */
const MOST_CHARS = 300
const MOST_CHARS_READ = 2000
const inShort = (text: string) => withBothEnds(text, MOST_CHARS)
const listed = (names: readonly string[]) => `[${names.map((name) => inShort(name)).join(' | ')}]`

/** The message with what is there, as the model gets it; a whole script would take it too long. */
export function asked(message: string, situation: Situation): string {
  const {
    place,
    about,
    beside,
    said,
    question,
    choices = [],
    waiting = [],
    films = [],
    series = [],
    makesFilms,
  } = situation
  return [
    `STATE: ${PLACES[place]}${makesFilms ? '; "make films" is switched on' : ''}`,
    ...(about ? [`It is about: ${inShort(about)}`] : []),
    ...(beside ? [`Beside it: ${PLACES[beside]}`] : []),
    ...(question ? [`The question: ${inShort(question)} ${choices.length > 0 ? listed(choices) : ''}`] : []),
    ...(films.length > 1 ? [`Films: ${listed(films)}`] : []),
    ...(waiting.length > 0 ? [`Waits for its turn, not begun yet: ${listed(waiting)}`] : []),
    ...(series.length > 0 ? [`Series: ${listed(series)}`] : []),
    ...(said ? [`The assistant said last: ${inShort(said)}`] : []),
    `MESSAGE: ${withBothEnds(message, MOST_CHARS_READ)}`,
  ].join('\n')
}
