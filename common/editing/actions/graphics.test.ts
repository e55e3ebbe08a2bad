import { expect, test } from 'vitest'
import { asGraphicDocument } from '@/common/graphics'
import { COMP } from '@/common/graphics/testing'
import { createEditorHistory } from '../history/history'
import { project } from '../testing'

test('a graphic changes in named steps, and a drag makes one of them', () => {
  const history = createEditorHistory(project([]))
  const run = (id: string, params: object, coalesceKey?: string) =>
    history.dispatch({ type: 'GFX_COMMAND', payload: { id, params, coalesceKey } })
  const doc = () => asGraphicDocument(history.getState().graphicDocument)!

  run('comp.new', COMP)
  const compId = doc().settings.activeCompId
  run('layer.new.null', { compId, layerId: 'A' })
  const opacity = { compId, layerId: 'A', path: 'transform/opacity' }
  for (const value of [90, 70, 50]) run('prop.set', { ...opacity, value }, 'drag')
  run('prop.set', { ...opacity, value: 50 })
  run('no.such.command', {})

  const labels = history.historyStack.map(({ actionLabel }) => actionLabel)
  expect(labels).toEqual(['Projekt geöffnet', 'Neue Komposition', 'Neues Null-Objekt', 'Eigenschaft setzen'])
  history.undo()
  expect(JSON.stringify(doc())).not.toContain('"value":50')
  history.dispose()
})
