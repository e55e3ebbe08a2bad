/*
 * Turns the events of an automatic run into what the chat shows: one function per phase reads an
 * event and updates a step card or adds a note. Notes land under the card updated last, so a
 * function that does both updates its card first. The functions made by one createTellers call
 * share the faults and counts gathered so far, so events have to reach them in the order they
 * happen.
 */
import { inWords } from '@/common/reasons'
import { clock } from '@/common/time'
import type { AutoPhase, AutoPhaseEvent } from '../events'
import { seriesNote } from './series'
import type { StepCards } from './steps'

/**
 * The satisfies clause keeps the exact keys, so counted accepts only phases that have a label
 * here. Phases missing here write their own text.
 */
const LABELS = {
  queue: 'Warteschlange',
  analyse: 'Referenz wird gelesen',
  script: 'Skript wird geschrieben',
  voices: 'Stimme wird eingerichtet',
  sketches: '3D-Skizzen werden gezeichnet',
  packs: 'Figuren und Orte werden gezeichnet',
  keyframes: 'Bilder werden gezeichnet',
  video: 'Clips werden erzeugt',
  tts: 'Sprachaufnahme',
  lips: 'Lippen folgen der Stimme',
  enlarge: 'Clips werden vergrößert',
  sounds: 'Geräusche werden erzeugt',
  subtitles: 'Untertitel',
  commit: 'Wird in die Timeline übernommen',
  review: 'Wartet auf deine Freigabe',
} as const satisfies Partial<Record<AutoPhase, string>>

/**
 * A stage without an entry is shown under its raw name.
 */
const REVIEWS: Readonly<Record<string, string>> = {
  sheets: 'Bögen prüfen',
  script: 'Skript prüfen',
  sketch: 'Skizze prüfen',
}

/**
 * Any other stage falls back to "Gliederung", except "shots", which scriptLabel words itself.
 */
const STAGES: Readonly<Record<string, string>> = {
  prose: 'Text',
  revise: 'Skript wird auf die gewünschte Länge gebracht',
  'top-up': 'Skript wird auf die gewünschte Länge gebracht',
  scenes: 'Szenen',
}

function scriptLabel(event: AutoPhaseEvent): string {
  const { title, stage = '', done = 0, total = 0, attempt = 1, attempts } = event
  // Once the event carries a title, it replaces stage and attempt.
  if (title) return `Skript: „${title}“`
  // done counts finished scenes, so the one in work is done + 1: 2 of 5 reads "Szene 3 von 5". The
  // cap keeps 5 of 5 from reading 6.
  const pictures = total > 1 ? `Bilder für Szene ${Math.min(done + 1, total)} von ${total}` : 'Bilder je Satz'
  const text = stage === 'shots' ? pictures : (STAGES[stage] ?? 'Gliederung')
  return `${LABELS.script}: ${text}${attempt > 1 ? ` — Versuch ${attempt} von ${attempts}` : ''}`
}

function analysisLabel({ status, engine, summary, progress }: AutoPhaseEvent): string {
  const label = LABELS.analyse
  if (status === 'done') return engine ? `${label}: ${engine.toUpperCase()}` : label
  if (!summary) return label
  // progress is a fraction: 0.42 reads "(42%)". Only undefined hides it, so a start at 0 still
  // shows "(0%)".
  return `${label} — ${summary}${progress === undefined ? '' : ` (${Math.round(progress * 100)}%)`}`
}

/**
 * A positive offTarget means too little spoken text, a negative one too much; the sign is turned
 * so that clock gets a positive length.
 */
const lengthNote = (offTarget: number) =>
  offTarget > 0
    ? `Der gesprochene Text ist ${clock(offTarget)} kürzer als die gewünschte Länge. Lässt er sich nicht ergänzen, wird auch das Video kürzer.`
    : `Der gesprochene Text ist ${clock(-offTarget)} länger als die gewünschte Länge. Lässt er sich nicht kürzen, wird auch das Video länger.`

type Teller = (event: AutoPhaseEvent, cards: StepCards) => void

/**
 * Whatever is not "done" counts as running, a warning included, so a warning does not close a
 * card.
 */
const statusOf = ({ status }: AutoPhaseEvent) => (status === 'done' ? 'done' : 'running')

const note: Teller = ({ message }, cards) => cards.note(message)
/**
 * An empty message is passed on as it is, and the note function ignores it.
 */
const warn: Teller = ({ message }, cards) => cards.note(message && inWords(message))

const counted =
  (phase: keyof typeof LABELS): Teller =>
  (event, cards) => {
    const { done, total, status } = event
    // Progress events change nothing on these cards; counts move only with the other events.
    if (status !== 'progress')
      cards.update(phase, { status: statusOf(event), label: LABELS[phase], done, total })
  }

/** Phases that collect what went wrong in them. */
const collecting = () => {
  const lines: string[] = []
  return {
    lines,
    add({ shotId, message }: AutoPhaseEvent) {
      if (message) lines.push(`${shotId ? `${shotId}: ` : ''}${inWords(message)}`)
    },
  }
}

/**
 * Each call starts with empty fault lists and counts. Using one set for two runs would show the
 * faults of the first under the second.
 */
export function createTellers(): Readonly<Record<AutoPhase, Teller>> {
  const clips = collecting()
  const pictures = collecting()
  // Null until the first keyframes event that is not a warning, which tells whether the pictures
  // of this phase have begun.
  let picturesDone: { done: number; total: number } | null = null
  let clipsDone = { done: 0, total: 0 }
  /** The card tells why no clip is being made. */
  let isHeldUp = false
  return {
    warning: warn,
    reference: note,
    analyse(event, cards) {
      // A warning becomes a note only; updating the card too would reset its counts to the
      // defaults 0 of 1.
      if (event.warning) return cards.note(inWords(event.warning))
      const { done = 0, total = 1 } = event
      cards.update('analyse', { status: statusOf(event), label: analysisLabel(event), done, total })
      cards.note(event.notice)
    },
    script(event, cards) {
      const { done = 0, total = 1, warnings = [], offTarget } = event
      cards.update('script', {
        status: statusOf(event),
        label: scriptLabel(event),
        done,
        total,
        detail: warnings,
      })
      // The card is updated first, so the note lands under the script. An offTarget of 0 says
      // nothing.
      if (event.status === 'done' && offTarget) cards.note(lengthNote(offTarget))
    },
    voices({ status, provider = '', fraction, message, label }, cards) {
      if (status === 'installed')
        return cards.update('voices', { status: 'done', label: message ?? '', done: 100, total: 100 })
      const text = `${message ?? `${provider} wird eingerichtet`}${label ? ` — ${label}` : ''}`
      // A fraction becomes hundredths for the bar: 0.37 gives 37 of 100, and a missing one gives
      // 0.
      const done = Math.round((fraction ?? 0) * 100)
      cards.update('voices', { status: 'running', label: text, done, total: 100 })
    },
    // Photo and reference events tell something about the pictures without moving the count, so
    // they leave the card alone.
    packs: (event, cards) =>
      event.status === 'photo' || event.status === 'reference'
        ? cards.note(event.message)
        : counted('packs')(event, cards),
    series: (event, cards) => cards.note(seriesNote(event)),
    projectDetails({ status, folder, characters = 0, chronicle = 0, images = 0 }, cards) {
      // The start is not shown; any other status than "saved" is told as a failed save.
      if (status === 'running') return
      const people = `${characters} Figur${characters === 1 ? '' : 'en'}`
      cards.note(
        status === 'saved'
          ? `Projekt-Details von „${folder}“ fortgeschrieben: ${people}, ${chronicle} Einträge in der Chronik, ${images} Bild${images === 1 ? '' : 'er'} im Ordner.`
          : `Die Projekt-Details von „${folder}“ konnten nicht gespeichert werden.`,
      )
    },
    sounds(event, cards) {
      const { foley, reused = 0, done, total, status } = event
      if (status === 'progress') return
      if (status === 'warning') return warn(event, cards)
      // Empty when no clip was reused; it is added only to the foley label.
      const room =
        reused > 0 ? ` — ${reused} Sprech-Clip${reused === 1 ? '' : 's'} mit dem Raumklang der Szene` : ''
      const label = foley
        ? `Geräusche werden zu jedem Clip erzeugt (aus dem Bild, synchron)${room}`
        : LABELS.sounds
      cards.update('sounds', { status: statusOf(event), label, done, total })
    },
    keyframes(event, cards) {
      const { status, done = 0, total = 0 } = event
      // Warnings keep the last counts. Those that come before any count go out as plain notes,
      // since a card update would open the keyframes card too early; later ones gather in its
      // detail.
      if (status !== 'warning') picturesDone = { done, total }
      // Sheets are drawn before, by the same hand.
      else if (!picturesDone) return warn(event, cards)
      else pictures.add(event)
      cards.update('keyframes', {
        status: statusOf(event),
        label: LABELS.keyframes,
        ...picturesDone,
        detail: [...pictures.lines],
      })
    },
    queue({ status, ahead = 1 }, cards) {
      const who = ahead === 1 ? '1 davor' : `${ahead} davor`
      cards.update(
        'queue',
        status === 'done'
          ? { status: 'done', label: 'Warteschlange — jetzt an der Reihe', done: 1, total: 1 }
          : {
              status: 'running',
              label: `Ein anderer Auto-Lauf ist gerade dran — dieser startet, sobald er fertig ist (${who}).`,
              done: 0,
              total: 1,
            },
      )
    },
    review({ stage = 'step', status = 'done' }, cards) {
      const label = REVIEWS[stage] ?? stage
      const state =
        status === 'waiting' ? LABELS.review : status === 'running' ? 'wird neu gemacht' : 'freigegeben'
      // The stage is part of the key, so each review stage has its own card, and a repeated review
      // changes that card instead of adding one.
      cards.update(`review:${stage}`, {
        status: status === 'waiting' || status === 'running' ? status : 'done',
        label: `${label} — ${state}`,
      })
    },
    video(event, cards) {
      const { status, message, done, total, failed = 0 } = event
      // Progress normally passes unseen. After a wait the first one gets through, to take the
      // reason for the wait off the card.
      if (status === 'progress' && !isHeldUp) return
      const label = LABELS.video
      isHeldUp = status === 'waiting'
      // Passes no detail, so the fault lines already on the card stay there during the wait.
      if (isHeldUp)
        return cards.update('video', { status: 'running', label: `${label} — ${message}`, ...clipsDone })
      // Warnings and progress leave clipsDone as it was, so the bar does not fall back to 0 when
      // such an event has no counts.
      if (status === 'warning') clips.add(event)
      else if (status !== 'progress') clipsDone = { done: done ?? 0, total: total ?? 0 }
      const isOver = status === 'done'
      // The closing line is added for this update only and not stored in clips. With 2 of 12
      // failed, the card ends as "error" with that line below the single faults.
      const lost = isOver && failed > 0 ? [`${failed} von ${total} Clips fehlgeschlagen.`] : []
      cards.update('video', {
        status: isOver ? (failed > 0 ? 'error' : 'done') : 'running',
        label,
        ...clipsDone,
        detail: [...clips.lines, ...lost],
      })
    },
    tts: counted('tts'),
    sketches(event, cards) {
      const { label = LABELS.sketches, done, total } = event
      cards.update('sketches', { status: statusOf(event), label, done, total })
    },
    lips(event, cards) {
      // Setting up the tool shows hundredths of its own on the same card; the usual counts take
      // over afterwards.
      if (event.status !== 'installing') return counted('lips')(event, cards)
      const label = `Lippen-Synchronisation wird eingerichtet${event.label ? ` — ${event.label}` : ''}`
      const done = Math.round((event.fraction ?? 0) * 100)
      cards.update('lips', { status: 'running', label, done, total: 100 })
    },
    enlarge: counted('enlarge'),
    // Only one number is known, so it serves as both done and total and the bar is full.
    subtitles(event, cards) {
      const { count = 0 } = event
      cards.update('subtitles', {
        status: statusOf(event),
        label: LABELS.subtitles,
        done: count,
        total: count,
      })
    },
    commit({ status, title, summary }, cards) {
      if (status === 'waiting')
        return cards.update('commit', { status: 'waiting', label: 'Wartet auf den Editor' })
      const isOver = status === 'done'
      // Title and summary appear only at the end; until then the general label stands.
      const label = isOver && title ? `In der Timeline: „${title}“ — ${summary}` : LABELS.commit
      cards.update('commit', { status: isOver ? 'done' : 'running', label })
    },
  }
}
