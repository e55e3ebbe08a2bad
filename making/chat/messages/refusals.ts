import { inWords, isGerman, reasonFor } from '@/common/reasons'

/** Whoever says no is shown no failure. */
export const DECLINED = 'Du hast das abgelehnt.'

/** What tools say to the model, as people would put it; the first match counts. */
const REASONS: readonly [RegExp, string][] = [
  // They name its key and place in German.
  [/only (by )?the user\b/i, 'Das geht nur von Hand.'],
  [/\blocked\b/i, 'Der Clip oder seine Spur ist gesperrt.'],
  [/^clip .* not found|clipId.* (is|are) required/i, 'Der gemeinte Clip wurde nicht gefunden.'],
  [/^track .* not found/i, 'Die gemeinte Spur wurde nicht gefunden.'],
  [/^media .* not found|needs mediaId/i, 'Das gemeinte Medium wurde nicht gefunden.'],
  [/not found|no effect instance/i, 'Das Gemeinte gibt es im Projekt nicht.'],
  [/overlap|would lie on|is taken|start it at/i, 'An dieser Stelle liegt schon ein anderer Clip.'],
  [/outside clip range|lies? outside/i, 'Die Stelle liegt nicht in diesem Clip.'],
  [/would change nothing|no effect/i, 'Das hätte nichts verändert.'],
  [/already exists/i, 'Das gibt es schon.'],
  [/by hand meanwhile/i, 'Du hast den Clip inzwischen selbst geschnitten, das bleibt so.'],
  [/earlier call of this reply/i, 'Durch eine Änderung davor liegt an dieser Stelle jetzt etwas anderes.'],
  [/declined|does not want/i, DECLINED],
  [/was cancelled/i, 'Der Lauf wurde abgebrochen.'],
  [/no longer on disk/i, 'Die Videos dazu liegen nicht mehr auf dem Datenträger.'],
  [/staged for review/i, 'Erst müssen die vorbereiteten Änderungen übernommen werden.'],
  [/stopped before/i, 'Der Lauf wurde vorher gestoppt.'],
]

const OTHER = 'Die Angaben des Sprachmodells passten nicht zum Projekt.'

export const refusalInWords = (error: string): string =>
  REASONS.find(([pattern]) => pattern.test(error))?.[1] ??
  (isGerman(error) || reasonFor(error) ? inWords(error) : OTHER)
