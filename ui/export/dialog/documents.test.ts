import { afterEach, expect, test, vi } from 'vitest'
import { project, run } from '@/common/editing/testing'
import type { TimelineTrack } from '@/common/project'
import { exportDocument } from './documents'
import type { FilmOrder } from './film'

afterEach(() => void vi.unstubAllGlobals())

test('a silent film has no sound in other programs either, also when it was taken out of the media list, nested or rendered elsewhere', async () => {
  const written: string[] = []
  vi.stubGlobal('desktopApi', {
    dialog: { saveFile: async () => '/Schnitt.edl' },
    // A recorder says when it began in seconds of the day.
    multicam: {
      timecodes: async (paths: string[]) =>
        paths.map((path) => (path.endsWith('.wav') ? 50_401.5 : '14:00:00:00')),
    },
    fs: { writeFile: async (_: string, text: string) => written.push(text) && { success: true } },
  })
  const clips = ['loud', 'silent'].map((title, i) => ({
    id: title,
    type: 'video',
    mediaId: title,
    title,
    url: `local-media://%2F${title}.mp4`,
    start: i * 2,
    duration: 2,
  }))
  const tracks = [{ id: 't1', name: 'Film', type: 'video', clips }] as TimelineTrack[]
  const media = ['loud', 'silent'].map((id) => ({
    id,
    name: `${id}.mp4`,
    type: 'video' as const,
    path: `/${id}.mp4`,
    hasAudio: id === 'loud',
    removed: true,
  }))
  const size = { width: 1920, height: 1080 }
  const order = {
    state: project(tracks, { media }),
    settings: { format: 'edl', fps: 25, quality: 80, resolution: '', presetId: '' },
    baseName: 'Schnitt',
    size,
    onProgress() {},
  } as Partial<FilmOrder> as FilmOrder
  const nesting = { clipIds: ['loud', 'silent'], name: 'Anfang' }
  const nested = run(order.state, { type: 'PRECOMPOSE_CLIPS', payload: nesting })
  const locked = nested.tracks.map((track) => ({ ...track, locked: true }))
  const render = { clipId: 'loud', mediaId: 'render', format: 'mp4' }
  // Its film lies on the computer of somebody else.
  const film = { ...media[0]!, ...size, id: 'render', path: '/render.mp4', status: 'offline' as const }
  const rendered = run(project(tracks, { media: [...media, film] }), {
    type: 'REPLACE_WITH_RENDER',
    payload: render,
  })
  for (const state of [order.state, { ...nested, tracks: locked }, rendered]) {
    await exportDocument('edl', { ...order, state })
    const lines = written.pop()!.match(/^\d{3} .*/gm)!
    expect(lines.map((line) => line.split(/\s+/).slice(1, 5).join(' '))).toEqual([
      'LOUD V C 14:00:00:00',
      'SILENT V C 14:00:00:00',
      'LOUD A C 14:00:00:00',
    ])
  }
  const sound = { ...clips[0], type: 'audio', mediaId: 'recorder', url: undefined }
  const recorder = { id: 'recorder', name: 'Ton.wav', type: 'audio' as const, path: '/Ton.wav' }
  const heard = [{ id: 't2', name: 'Ton', type: 'audio', clips: [sound] }] as TimelineTrack[]
  await exportDocument('edl', { ...order, state: project(heard, { media: [recorder] }) })
  expect(written.pop()).toContain('TON      A    C         14:00:01:13 ')
  const taken = { ...recorder, path: '/Ton.mp3' }
  await exportDocument('edl', { ...order, state: project(heard, { media: [taken] }) })
  expect(written.pop()).toContain('TON      A    C         00:00:00:00 ')
  order.state.tracks = tracks.map((track) => ({ ...track, muted: true }))
  for (const format of ['omf', 'adm'] as const)
    await expect(exportDocument(format, order)).rejects.toThrow('nichts zu hören')
  order.state.tracks = []
  await expect(exportDocument('edl', order)).rejects.toThrow('nichts zu exportieren')
})
