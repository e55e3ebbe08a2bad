/*
 * Words the chat note for one episode of a series from a single event. A saved or unsaved status
 * gives the closing note with open threads; anything else gives the opening note, whose text
 * depends on how the series was chosen. The order of the checks matters: reference and folder come
 * before the test for a first episode, because they have their own wording for it.
 */
import type { AutoPhaseEvent } from '../events'

/** What the user reads of a series: at the start which episode this becomes, at the end what stays open. */
export function seriesNote(event: AutoPhaseEvent): string {
  const { status, episodeNo = 1, title, chosenBy, openThreads = [], episodes = [] } = event
  if (status === 'saved' || status === 'unsaved') {
    const where = status === 'unsaved' ? ' (nur in diesem Lauf)' : ''
    // At most three threads are shown; an empty list reads "nichts".
    const open = openThreads.length > 0 ? openThreads.slice(0, 3) : ['nichts']
    return [
      `Folge ${episodeNo} von „${title || 'Serie'}“ ist gespeichert${where}. Was offen bleibt:`,
      ...open.map((thread) => `– ${thread}`),
    ].join('\n')
  }
  if (chosenBy === 'reference')
    return `Folge ${episodeNo} — die Referenz ist die Folge davor: ihre Welt, ihre Rollen und ihre Geschichte werden weitergeführt.`
  if (chosenBy === 'folder')
    return episodeNo > 1
      ? `Folge ${episodeNo} im Projektordner „${title}“ — die Projekt-Details (Figuren, Welt, bisherige Folgen, Chronik) werden gelesen.`
      : `Folge 1 im Projektordner „${title}“ — Welt und Figuren werden eingeführt und in den Projekt-Details festgehalten.`
  if (episodeNo <= 1) return 'Folge 1 einer neuen Serie — die Welt und die Figuren werden eingeführt.'
  const earlier = episodes.length === 1 ? 'der ersten Folge' : `den ${episodes.length} bisherigen Folgen`
  if (chosenBy === 'order')
    return `Folge ${episodeNo} von „${title}“ — die Geschichte baut auf ${earlier} auf.`
  // A chosenBy that is missing or has no entry falls back to the newest series.
  const how =
    { title: 'die Serie mit dem passenden Titel', people: 'die Serie mit den genannten Personen' }[
      chosenBy ?? ''
    ] ?? 'die neueste Serie'
  return `Folge ${episodeNo} von „${title}“ — fortgesetzt, weil der Prompt eine Fortsetzung verlangt (${how}); die Geschichte baut auf ${earlier} auf.`
}
