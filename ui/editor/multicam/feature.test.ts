/*
 * Tests multicam editing from the menu entry to the finished cut, along with the layout and timing
 * of the camera pictures. Most cases start from `concert`, which builds a two-camera sequence in a
 * real editor history and runs commands as keys would. They then compare the tracks as short
 * strings.
 */
import { describe, expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { inTimeOrder, type MediaItem } from '@/common/project'
import { type CommandContext, registerBuiltInCommands, runCommand } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'
import { multicamFeature } from './feature'
import { angleTime, columnsFor } from './viewer/angles'

const camera = (id: string, start: number) => clip(id, start, 4, { type: 'video', mediaId: id })

// The entry needs two chosen recordings and a click on one of them. The second row has too few,
// and in the third C lies outside the selection.
test.each([
  [['A', 'B'], 'A', 1],
  [['A'], 'A', 0],
  [['A', 'B'], 'C', 0],
])('with %j chosen, the menu of %s brings recordings in step: %i', (selectedClipIds, id, count) => {
  const clips = [camera('A', 0), camera('B', 4), camera('C', 8)]
  const media = ['A', 'B', 'C'].map((name) => ({ id: name, name, type: 'video' }) as MediaItem)
  const { getState } = createEditorHistory(project([track('t1', clips)], { media, selectedClipIds }))
  const editor = { getState } as EditorContextValue
  expect(multicamFeature.clipMenu!(editor, clips.find((one) => one.id === id)!)).toHaveLength(count)
})

describe('a concert whose second camera was late', () => {
  // Needed before `press`, which runs commands by their id.
  registerBuiltInCommands()
  function concert() {
    const cameras = ['early', 'late'].map((id) => ({ ...camera(id, 0), duration: 20, outPoint: 20 }))
    const media = cameras.map(({ id }) => ({ id, name: id, type: 'video', duration: 20 }) as MediaItem)
    const tracks = cameras.map((one) => track(one.id, [one]))
    const history = createEditorHistory(project(tracks, { media }))
    // The second camera starts 5 seconds late, so its film time is the sequence time less 5. The
    // numbers expected below follow from this.
    const offsets = cameras.map(({ id: clipId }, i) => ({ clipId, offset: 5 * i }))
    const clipIds = cameras.map(({ id }) => id)
    history.dispatch({ type: 'CREATE_MULTICAM_SEQUENCE', payload: { name: 'Konzert', clipIds, offsets } })
    // The new sequence is the last composition. It has to be active before its tracks can be read
    // and cut.
    const compositionId = history.getState().compositions.at(-1)!.id
    history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
    history.dispatch({ type: 'START_MULTICAM_RECORDING' })
    const said: string[] = []
    const context = { ...history, ui: { toastError: (text: string) => said.push(text) } } as CommandContext
    // One string per track, each clip written as film, start and in-point: "late 20@15" starts at
    // 20 with second 15 of its film. The cut comes first, then the cameras.
    const films = () =>
      history.getState().tracks.map(({ clips }) =>
        inTimeOrder(clips)
          .map(({ mediaId, start, inPoint }) => `${mediaId} ${start}@${inPoint}`)
          .join(', '),
      )
    return { history, said, films, press: (id: string, time: number) => runCommand(id, context, { time }) }
  }

  // All three act at 6. Trimming back removes 0 to 6, so the last piece moves from 20 to 14;
  // trimming forward removes 6 to 20 and brings it to 6. The two camera tracks stay as they were.
  test.each([
    ['timeline.split', 'early 0@0, early 6@6, late 20@15'],
    ['timeline.rippleTrimPrev', 'early 0@6, late 14@15'],
    ['timeline.rippleTrimNext', 'early 0@0, late 6@15'],
  ])('%s cuts what is seen, and no camera below it', (id, cut) => {
    const { films, press } = concert()
    press(id, 6)
    expect(films()).toEqual([cut, 'early 0@0', 'late 5@0'])
  })

  test('a cutaway is laid into the cut, and into no camera below it', () => {
    const { history, films, press } = concert()
    history.dispatch({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'late' } })
    history.dispatch({ type: 'SET_SOURCE_IN', payload: { mediaId: 'late', time: 1 } })
    history.dispatch({ type: 'SET_SOURCE_OUT', payload: { mediaId: 'late', time: 3 } })
    // Two seconds of source, from 1 to 3, cover the cut from 6 to 8. Nothing shifts, so the first
    // camera goes on at 8@8.
    press('timeline.overwrite', 6)
    expect(films()).toEqual(['early 0@0, late 6@1, early 8@8, late 20@15', 'early 0@0', 'late 5@0'])
  })

  test('its key cuts to it wherever it ran beside the cut, and says where it did not', () => {
    const { said, films, press } = concert()
    // At 2 the late camera has not begun, so there is a message and no cut.
    press('playback.multicam2', 2)
    expect(said).toEqual(['Diese Kamera nimmt hier nicht auf.'])
    // Once the first 6 seconds are gone, 2 in the cut shows second 8 of the early film. The late
    // camera was then at 8 - 5 = 3.
    press('timeline.rippleTrimPrev', 6)
    press('playback.multicam2', 2)
    expect(films()[0]).toBe('early 0@6, late 2@3, late 14@15')
  })

  test('whoever takes back more than the cuts goes on cutting', () => {
    const { history, films, press } = concert()
    // Nothing has been cut yet, so this takes back a step of the setup itself.
    history.undo()
    press('playback.multicam2', 8)
    expect(films()[0]).toBe('early 0@0, late 8@3, late 20@15')
  })

  test.each([
    ['', []],
    [', also after the films were found on another disk', ['early', 'late']],
  ])(
    'one that is moved beside the others while they are cut leaves those in step with the sound%s',
    (_, found) => {
      const { history, films, press } = concert()
      press('playback.multicam2', 6)
      // The second row points both films at new paths before the camera is moved.
      for (const mediaId of found)
        history.dispatch({ type: 'RELINK_MEDIA', payload: { mediaId, newPath: `/disk/${mediaId}.mp4` } })
      // Track 0 is the cut and track 1 the early camera, so this is the late one.
      const { id: clipId } = history.getState().tracks[2]!.clips[0]!
      history.dispatch({ type: 'MOVE_CLIP', payload: { clipId, newStart: 4 } })
      press('playback.multicam1', 8)
      press('playback.multicam2', 10)
      // Moved from 5 to 4, the late camera is at 10 - 4 = 6 when cut to at 10, while the piece cut
      // earlier keeps 6@1. Its film now ends at 24, which leaves the last second of the old piece,
      // 24@19.
      expect(films()[0]).toBe('early 0@0, late 6@1, early 8@8, late 10@6, late 24@19')
    },
  )

  test('what is taken out of the cut and all cameras leaves them in step', () => {
    const { history, films, press } = concert()
    // Two seconds vanish from all tracks. What is now at 10 was at 12, and 12 - 5 gives 7 for the
    // late camera.
    history.dispatch({ type: 'EXTRACT_RANGE', payload: { inTime: 2, outTime: 4 } })
    press('playback.multicam2', 10)
    expect(films()[0]).toBe('early 0@0, early 2@4, late 10@7, late 18@15')
  })
})

// Six cameras go from one column to two and three as the area widens from 272 to 530 and 900
// pixels.
test.each([
  [2, 272, 430, 1],
  [6, 272, 560, 1],
  [6, 530, 560, 2],
  [6, 900, 300, 3],
  [9, 900, 500, 3],
])('%i cameras in %i × %i pixels are seen largest in %i columns', (angles, width, height, columns) => {
  expect(columnsFor(angles, { width, height })).toBe(columns)
})

test('each picture of a camera is asked for within its time, as players round what they are asked for', () => {
  const angle = { id: 'a', name: 'A', clips: [clip('A', 0, 8)] }
  const frames = Array.from({ length: 90 }, (_, frame) => frame)
  // Times are cut to whole microseconds. Frame 1 starts at 1/30; cut to 0.033333 and multiplied by
  // 30 this gives 0.99999, which is frame 0. A time right on the edge would therefore show the
  // wrong picture.
  const asked = frames.map((frame) => Math.floor(angleTime(angle, frame / 30)! * 1e6) / 1e6)
  expect(asked.map((time) => Math.floor(time * 30))).toEqual(frames)
})
