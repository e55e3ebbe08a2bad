import { expect, test } from 'vitest'
import { createEditorHistory, editorInitialState, editorReducer } from '@/common/editing'
import { renderJobs } from './jobs'
import { takeOrders, withoutOrders } from './orders'

test.each(['mp4', 'wav'])(
  '%s that the assistant was asked for waits in the queue once, in the shape of the film, also after a restart',
  (format) => {
    const restart = () => renderJobs.set([])
    restart()
    let state = editorReducer(editorInitialState, {
      type: 'SET_CANVAS_SETTINGS',
      payload: { width: 720, height: 1280 },
    })
    const order = {
      id: 'o',
      label: 'Social vertikal',
      format,
      resolution: '1080p',
      fps: 25,
      quality: 80,
    }
    state = editorReducer(state, { type: 'ADD_TO_EXPORT_QUEUE', payload: order })
    takeOrders(state, { projectPath: null })
    restart()
    takeOrders(state, { projectPath: null })
    takeOrders(state, { projectPath: null })
    expect(renderJobs.get()).toMatchObject([
      {
        preset: { label: 'Social vertikal', format },
        outputModules: [{ width: 1080, height: 1920, fps: 25 }],
      },
    ])
  },
)

test('an export that was started waits no more, wherever in its history the project goes', () => {
  renderJobs.set([])
  const history = createEditorHistory()
  const rename = (payload: string) => history.dispatch({ type: 'SET_PROJECT_NAME', payload })
  history.dispatch({ type: 'ADD_TO_EXPORT_QUEUE', payload: { id: 'film' } })
  rename('Hochzeit')
  takeOrders(history.getState(), { projectPath: null })
  history.absorb(withoutOrders(renderJobs.get()))
  rename('Hochzeit 2')
  for (const step of [3, 1, 0, 1, 2]) {
    history.jumpToHistory(step)
    expect(history.getState().backgroundExportQueue).toEqual([])
  }
})
