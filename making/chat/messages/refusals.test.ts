import { expect, test } from 'vitest'
import { refusalInWords } from './refusals'

const GONE = 'Der neue Clip ist fertig, aber der alte wurde inzwischen gesperrt oder gelöscht.'

test.each([
  ['the user declined the cost estimate', 'Du hast das abgelehnt.'],
  ['clip a not found — call list_state for the ids', 'Der gemeinte Clip wurde nicht gefunden.'],
  ['fontSize must be a number', 'Die Angaben des Sprachmodells passten nicht zum Projekt.'],
  [
    'command edit.undo cannot be run by the agent, only by the user: Ctrl+Z Rückgängig',
    'Das geht nur von Hand.',
  ],
  [GONE, GONE],
  ["ENOSPC: no space left on device, open '/p/a.mp4'", 'Der Datenträger ist voll.'],
  ['clip a has no effect instance b — known: c', 'Das Gemeinte gibt es im Projekt nicht.'],
])('“%s” is told to people as “%s”', (error, told) => expect(refusalInWords(error)).toBe(told))
