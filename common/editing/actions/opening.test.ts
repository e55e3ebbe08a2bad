import { describe, expect, test } from 'vitest'
import { type EditorState, loadProjectPayload, type TimelineFile, timelineStateOf } from '@/common/project'
import { linkPair } from '../ops/links'
import { editorInitialState } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import { clip, project, run, track } from '../testing'

describe('saving and opening', () => {
  const nested: EditorAction = { type: 'CREATE_COMPOSITION', payload: { id: 'comp-1', name: 'Vorspann' } }

  function reopen(state: EditorState): EditorState {
    const file = JSON.parse(JSON.stringify(timelineStateOf(state)))
    return run(editorInitialState, {
      type: 'LOAD_PROJECT',
      payload: loadProjectPayload({ ...file, duration: file.projectDuration } as TimelineFile),
    })
  }

  test('inside a nested composition keeps the main timeline, the nested change and everything around', () => {
    const worked = run(
      project([track('t1', [clip('A', 0, 4)]), track('a1', [clip('S', 0, 4, { type: 'audio' })])], {
        linkedPairs: [linkPair('A', 'S')],
      }),
      nested,
      { type: 'ADD_SOLID_LAYER', payload: { name: 'Meer', color: '#112233', width: 1920, height: 1080 } },
      { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp-1' } },
      { type: 'ADD_CLIP', payload: { trackId: 'comp-1-t1', clip: clip('inner', 0, 2) } },
    )
    expect(worked.tracks[0]!.clips[0]!.id).toBe('inner')
    const opened = reopen(worked)
    expect(opened.tracks[0]!.clips.map(({ id }) => id)).toEqual(['A'])
    // The editor goes on where it was left, also after a run has written the film itself.
    expect([opened, reopen(opened)].map(({ lastCompositionId }) => lastCompositionId)).toEqual([
      'comp-1',
      'comp-1',
    ])
    expect(opened.linkedPairs).toEqual([linkPair('A', 'S')])
    expect(opened.backgroundLayers[0]!.color).toBe('#112233')
    const entered = run(opened, { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp-1' } })
    expect(entered.tracks[0]!.clips[0]!.id).toBe('inner')
    expect(run(entered, { type: 'CLOSE_PRECOMP' }).tracks[0]!.clips[0]!.id).toBe('A')
  })

  test.each([
    [3840, 2160, '16:9'],
    [1080, 1920, '9:16'],
    [1440, 1080, '4:3'],
    [2000, 900, '2000:900'],
  ])(
    'a project made for %s × %s opens with its rate and size, saved or not',
    (width, height, aspectRatio) => {
      const manifest = { fps: 25, resolution: { width, height } }
      const open = (file: Partial<TimelineFile>) =>
        run(editorInitialState, { type: 'LOAD_PROJECT', payload: loadProjectPayload(file, manifest) })
      const fresh = open({ tracks: [] })
      const saved = open(JSON.parse(JSON.stringify(timelineStateOf(fresh))))
      for (const { fps, canvasWidth, canvasHeight, canvasSettings, compositions } of [fresh, saved])
        expect({
          fps,
          canvasWidth,
          canvasHeight,
          canvasSettings,
          size: compositions[0]!.resolution,
        }).toMatchObject({
          fps: 25,
          canvasWidth: width,
          canvasHeight: height,
          size: { width, height },
          canvasSettings: { width, height, aspectRatio },
        })
    },
  )

  test('another size takes the place of the one a project was made with', () => {
    const payload = loadProjectPayload({ tracks: [] }, { resolution: { width: 3840, height: 2160 } })
    const opened = run(editorInitialState, { type: 'LOAD_PROJECT', payload })
    const nested = run(opened, { type: 'CREATE_COMPOSITION', payload: { id: 'c', name: 'Vorspann' } })
    const size = { width: 1080, height: 1920 }
    const narrow = run(nested, { type: 'SET_CANVAS_SETTINGS', payload: size })
    expect([narrow.canvasWidth, narrow.canvasSettings.height]).toEqual([1080, 1920])
    expect(narrow.compositions.map(({ resolution }) => resolution)).toEqual([size, size])
  })
})
