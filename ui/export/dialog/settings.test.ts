import { beforeEach, expect, test, vi } from 'vitest'
import { findExportPreset, fpsOf, groupFormats, offeredPresets, presetAspectNote } from '@/common/export'
import type { PictureTraits } from '@/common/media'
import type { Composition, MediaItem, TimelineTrack } from '@/common/project'
import { hdrFootageOf, proposedHdr } from './hdrFootage'
import { loadLastExport, saveLastExport } from './lastExport'
import {
  changedByHand,
  chosenRate,
  type ExportSettings,
  encoderOf,
  firstSettings,
  lastingOf,
  withPreset,
} from './settings'
import { EXPORT_RESOLUTIONS, frameRates, resolutionSize, resolutionsFor } from './sizes'

const project = { fps: 25, canvas: { width: 1920, height: 1080 } }
const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
})

test.each([
  [1920, 1080, '720p', 1280, 720],
  [1920, 1080, '4k', 3840, 2160],
  [1080, 1920, '4k', 2160, 3840],
  [1440, 1080, '1080p', 1440, 1080],
  [1000, 1000, '720p', 720, 720],
  [1921, 803, '480p', 1148, 480],
])('a canvas of %i × %i at %s', (width, height, id, filmWidth, filmHeight) => {
  const resolution = EXPORT_RESOLUTIONS.find((entry) => entry.id === id)!
  expect(resolutionSize(resolution, { width, height })).toEqual({ width: filmWidth, height: filmHeight })
})

test.each([
  [80, 20, 'faster'],
  [81, 20, 'medium'],
  [100, 18, 'medium'],
  [1, 30, 'faster'],
])('quality %i', (quality, crf, preset) =>
  expect(encoderOf({ format: 'mp4', quality })).toEqual({ crf, preset, codecWord: 'h264' }),
)

test('a preset holds until a setting is changed by hand, its codec as long as the format', () => {
  const proRes = withPreset(firstSettings(project), 'prores-422', project)
  expect(proRes).toMatchObject({ format: 'mov', fps: 25, codec: 'prores', presetId: 'prores-422' })
  expect(changedByHand(proRes, { format: 'mov' }, project)).toEqual(proRes)
  const smaller = changedByHand(proRes, { resolution: '720p' }, project)
  expect(smaller).toMatchObject({ codec: 'prores', presetId: 'custom' })
  expect(withPreset(proRes, 'custom', project)).toEqual({ ...proRes, presetId: 'custom' })
  const other = changedByHand(smaller, { format: 'mp4' }, project)
  expect(other).toMatchObject({ codec: undefined, resolution: '720p' })
})

test.each([
  ['gif', ['mp4'], '1080p', 25],
  ['gif', ['edl', 'mov'], '1080p', 25],
  ['youtube-4k', ['mov'], '4k', 25],
  ['youtube-4k', ['gif'], '360p', 25],
  ['social-vertical', ['webm'], '1080p', 30],
  ['social-vertical', ['mp3', 'edl'], '1080p', 25],
  ['youtube-4k', ['fcpxml'], '1080p', 25],
])('after the preset %s, a click on %j exports %s at %i', (preset, formats, resolution, fps) => {
  const exported = formats.reduce(
    (settings, format) => changedByHand(settings, { format }, project),
    withPreset(firstSettings(project), preset, project),
  )
  expect(exported).toMatchObject({ format: formats.at(-1), resolution, fps })
})

test.each(['gif', 'otio', 'lottie'])('a film has its size and rate again after a look at %s', (format) => {
  const wanted = { resolution: '4k', fps: 50 }
  const film = changedByHand(firstSettings(project), wanted, project)
  const other = changedByHand(film, { format }, project)
  expect(other).toMatchObject({ fps: 25 })
  expect(changedByHand(other, { format: 'mov' }, project)).toMatchObject(wanted)
  saveLastExport(lastingOf(other, project.canvas))
  expect(firstSettings(project)).toMatchObject({ format: 'mp4', resolution: '4k' })
})

test.each([
  ['keeps its light in a film after a GIF', [{ format: 'gif' }, { format: 'mp4' }], 'hlg'],
  ['stays as somebody wanted it', [{ hdr: 'hdr10' }, { format: 'mov' }], 'hdr10'],
  ['stays ordinary where somebody wanted that', [{ hdr: null }, { format: 'mov' }], undefined],
  ['stays so after a GIF in between', [{ codec: 'h264' }, { format: 'gif' }, { format: 'mp4' }], undefined],
] as const)('HDR footage %s', (_, changes, hdrMode) => {
  const bright = { ...project, hdr: 'hlg' as const }
  const film = changes.reduce<ReturnType<typeof firstSettings>>(
    (settings, change) => changedByHand(settings, change, bright),
    firstSettings(bright),
  )
  expect(encoderOf(film)).toMatchObject({ hdrMode })
})

test.each([
  ['youtube-4k', { presetId: 'youtube-4k', resolution: '4k', fps: 25 }],
  ['gif', { presetId: 'gif', resolution: '360p', fps: 25 }],
  ['social-vertical', { presetId: 'custom', resolution: '1080p', fps: 25 }],
  ['gone', { presetId: 'custom' }],
])('with the last preset %s the dialog opens as %o', (id, settings) => {
  saveLastExport({ presetId: id })
  expect(firstSettings(project)).toMatchObject(settings)
})

test.each<[string, Partial<ExportSettings>, object, object]>([
  [
    'smaller and as loud as wished',
    { resolution: '720p', quality: 95 },
    { resolution: '720p', quality: 95 },
    { resolution: '720p' },
  ],
  ['in its own size', { quality: 95 }, { resolution: '1080p', quality: 95 }, { resolution: '4k' }],
  ['as a GIF', { format: 'gif' }, { format: 'mp4', resolution: '1080p', quality: 80 }, { resolution: '4k' }],
])('after a film that was exported %s the next one is, too', (_, change, next, inFour) => {
  const left = changedByHand(firstSettings(project), change, project)
  saveLastExport({ ...lastingOf(left, project.canvas), matchLoudness: true })
  expect(firstSettings(project)).toMatchObject(next)
  expect(firstSettings({ ...project, canvas: { width: 3840, height: 2160 } })).toMatchObject(inFour)
  expect(loadLastExport().matchLoudness).toBe(true)
  expect(encoderOf(firstSettings({ ...project, hdr: 'hlg' }))).toMatchObject({ hdrMode: 'hlg' })
})

test.each([
  ['as somebody chose it', { fps: 50 }, 50],
  ['also after a look at a GIF', { fps: 50, format: 'gif', film: { resolution: '720p', fps: 24 } }, 24],
  ['but not as a preset had it', { fps: 50, presetId: 'social-vertical' }, 25],
])('the rate of a film stays when its export is opened again, %s', (_, change, fps) => {
  const left = { ...firstSettings(project), ...change }
  expect(firstSettings(project, chosenRate(left)).fps).toBe(fps)
})

test('HDR footage is exported in ordinary light again where somebody wanted that last time', () => {
  const bright = { ...project, hdr: 'hlg' as const }
  const plain = changedByHand(firstSettings(bright), { hdr: null }, bright)
  saveLastExport(lastingOf(plain, project.canvas))
  const next = changedByHand(firstSettings(bright), { quality: 90 }, bright)
  saveLastExport(lastingOf(next, project.canvas))
  expect(encoderOf(firstSettings(bright))).toMatchObject({ hdrMode: undefined, codecWord: 'h264' })
  saveLastExport(lastingOf(changedByHand(next, { codec: 'h265', hdr: 'hlg' }, bright), project.canvas))
  expect(encoderOf(firstSettings(bright))).toMatchObject({ hdrMode: 'hlg' })
})

test('the preset that an earlier version remembered is still there', () => {
  stored.set('zq.export.lastPreset', 'youtube-4k')
  expect(firstSettings(project)).toMatchObject({ presetId: 'youtube-4k' })
})

test.each([
  ['youtube-4k', { codec: 'h265', hdr: 'hlg', resolution: '4k' }],
  ['gone', { codec: 'h265', hdr: 'hlg', format: 'mp4' }],
  ['prores-422', { codec: 'prores', hdr: undefined }],
  ['gif', { format: 'gif', hdr: undefined }],
])('with the preset %s, clicked now or last time, HDR footage is exported as %o', (id, settings) => {
  const source = { ...project, hdr: 'hlg' as const }
  const clicked = withPreset(firstSettings(source), id, source)
  saveLastExport({ presetId: id })
  for (const film of [clicked, firstSettings(source)])
    expect({ hdr: undefined, ...film }).toMatchObject(settings)
})

test('a film is HDR by the footage that it shows, and tells how bright that is', () => {
  const traits = (hdr: 'pq' | 'hlg', maxCLL?: number) => ({ hdr, lightLevels: { maxCLL } }) as PictureTraits
  const media = [
    { id: 'unused', name: '', type: 'video', traits: traits('hlg') },
    { id: 'plain', name: '', type: 'video' },
    { id: 'bright', name: '', type: 'video', traits: traits('pq', 777) },
  ] satisfies MediaItem[]
  const showing = (id: string, mediaId: string | null, compositionId?: string) =>
    [
      {
        id,
        name: '',
        type: 'video',
        clips: [{ id, type: mediaId ? 'video' : 'precomp', mediaId, compositionId, start: 0, duration: 1 }],
      },
    ] as TimelineTrack[]
  const compositions = [{ id: 'inner', name: '', tracks: showing('b', 'bright') }] as Composition[]
  expect(hdrFootageOf({ tracks: showing('a', 'plain'), media, compositions })).toBeNull()
  const found = hdrFootageOf({ tracks: showing('a', null, 'inner'), media, compositions })
  expect(found).toMatchObject({ mode: 'hdr10', lightLevels: { maxCLL: 777 } })

  const bright = showing('a', 'bright')
  expect(proposedHdr({ tracks: bright, media })).toBe('hdr10')
  const others = [...showing('b', 'plain'), ...showing('c', 'plain')]
  expect(proposedHdr({ tracks: [...bright, ...others], media })).toBeUndefined()
  const later = others.map((track) => ({
    ...track,
    clips: track.clips.map((clip) => ({ ...clip, start: 1 })),
  }))
  const marked = { tracks: [...bright, ...later], media, timelineOutPoint: 1 }
  expect(proposedHdr(marked)).toBe('hdr10')
  for (const off of [{ disabled: true }, { guideLayer: true }]) {
    const tracks = bright.map((track) => ({
      ...track,
      clips: track.clips.map((clip) => ({ ...clip, duration: 9, ...off })),
    }))
    expect(proposedHdr({ tracks: [...tracks, ...showing('b', 'plain')], media })).toBeUndefined()
  }
})

test.each([
  [1280, 720, '720p'],
  [720, 1280, '720p'],
  [2560, 1440, '1440p'],
  [1000, 1000, 'comp'],
  [853, 480, 'comp'],
  [375, 667, 'comp'],
])('a film of %i × %i starts at %s, one of the sizes to choose from', (width, height, resolution) => {
  expect(firstSettings({ fps: 25, canvas: { width, height } }).resolution).toBe(resolution)
  expect(resolutionsFor({ width, height }).map(({ id }) => id)).toContain(resolution)
})

test.each([
  [1280, 720, true],
  [640, 360, false],
  [320, 240, false],
])('a GIF of a film of %i × %i is smaller than that: %s', (width, height, isSmaller) =>
  expect(resolutionsFor({ width, height }).some(({ id }) => id === '360p')).toBe(isSmaller),
)

test.each([
  ['gif', [24, 25, 30, 60, 12, 29.97], [12, 12.5, 15, 15, 12, 14.985]],
  ['mp4', [24, 60], [24, 60]],
])('a %s of films at %j pictures a second shows each of its own as long', (format, rates, own) =>
  expect(rates.map((rate) => fpsOf(format, rate))).toEqual(own),
)

test('only what can be made is offered', () => {
  expect(groupFormats('desktop').map(({ formats }) => formats.map(({ id }) => id))).toEqual([
    ['mp4', 'mov', 'webm', 'gif'],
    ['png-seq', 'tiff-seq', 'dpx-seq', 'exr-seq'],
    ['mp3', 'wav'],
    ['lottie', 'mogrt', 'otio', 'edl', 'fcpxml', 'mxf', 'omf', 'adm'],
  ])
  expect(offeredPresets('desktop').length).toBe(7)
})

test('a preset for another shape says so', () => {
  const vertical = findExportPreset('social-vertical')
  expect(presetAspectNote(vertical, 1920, 1080)).toMatch(/Hochformat \(9:16\).*1920×1080/)
  expect(presetAspectNote(vertical, 1080, 1920)).toBeNull()
})

test('an unusual rate of the project is offered first', () => {
  expect(frameRates(29.97)[0]).toEqual({ fps: 29.97, label: 'Projekt (29,97)' })
  expect(frameRates(25).map(({ fps }) => fps)).toEqual([24, 25, 30, 50, 60])
})
