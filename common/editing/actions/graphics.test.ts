/*
 * These tests dispatch graphic actions into a real editor history and check the step labels, the
 * undo behaviour and the document that results. Both read the document back from the current
 * state, so they see what an edit left there. Each history is disposed of at its end.
 */
import { expect, test } from 'vitest'
import { asGraphicDocument } from '@/common/graphics'
import { COMP } from '@/common/graphics/testing'
import { createEditorHistory } from '../history/history'
import { clip, project, track } from '../testing'

test('a graphic changes in named steps, and a drag makes one of them', () => {
  const history = createEditorHistory(project([]))
  const run = (id: string, params: object, coalesceKey?: string) =>
    history.dispatch({ type: 'GFX_COMMAND', payload: { id, params, coalesceKey } })
  const doc = () => asGraphicDocument(history.getState().graphicDocument)!

  run('comp.new', COMP)
  const compId = doc().settings.activeCompId
  run('layer.new.null', { compId, layerId: 'A' })
  const opacity = { compId, layerId: 'A', path: 'transform/opacity' }
  // The three values share the key 'drag' and become one step, whose label carries the last value.
  for (const value of [90, 70, 50]) run('prop.set', { ...opacity, value }, 'drag')
  // The value is 50 already, so nothing changes and no further step or label appears. The unknown
  // command after it leaves no step either.
  run('prop.set', { ...opacity, value: 50 })
  run('no.such.command', {})

  const labels = history.historyStack.map(({ actionLabel }) => actionLabel)
  expect(labels).toEqual([
    'Projekt geöffnet',
    'Neue Komposition',
    'Neues Null-Objekt',
    'Null 1: Deckkraft 50',
  ])
  // One undo takes back the whole drag, so 50 is gone.
  history.undo()
  expect(JSON.stringify(doc())).not.toContain('"value":50')
  history.dispose()
})

test('the clips of an old graphic project become a document, and the first edit makes it an own one', () => {
  const shape = clip('a', 0, 4, { type: 'shape', title: 'Kreis', animation: { in: { presetId: 'fade-in' } } })
  const photo = clip('b', 4, 4, { type: 'image', mediaId: 'm' })
  const history = createEditorHistory(project([track('v', [shape, photo])]))
  const doc = () => asGraphicDocument(history.getState().graphicDocument)!
  history.dispatch({ type: 'GFX_MIGRATE_FROM_TRACKS' })
  expect(doc().settings.migratedFromTracks).toBe(true)
  expect(history.getState().graphicMigrationWarnings).toEqual([
    '1 Medien-Clip fehlt',
    'Ebene „Kreis“: Animationsvorgaben werden noch nicht übernommen',
  ])
  // Building the document is no step: the stack holds just its opening entry.
  expect(history.historyStack).toHaveLength(1)

  const [layer] = doc().items[0]!.comp.layers
  const params = { compId: doc().items[0]!.id, layerId: layer!.id, name: 'Ring' }
  history.dispatch({ type: 'GFX_COMMAND', payload: { id: 'layer.rename', params } })
  // A document exists by now, so this second run keeps the new name and merely clears the
  // warnings.
  history.dispatch({ type: 'GFX_MIGRATE_FROM_TRACKS' })
  expect(doc().settings.migratedFromTracks).toBeUndefined()
  expect(doc().items[0]!.comp.layers[0]!.name).toBe('Ring')
  expect(history.getState().graphicMigrationWarnings).toEqual([])
  history.dispose()
})
