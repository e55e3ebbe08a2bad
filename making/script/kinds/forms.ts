import type { ReferenceStyleMeasure } from '../records'
import { ADVERT_CONCEPTS } from './concepts'
import { PICTURE_RULES } from './pictureRules'
import { applyReferenceRhythm } from './rhythm'
import type { VideoForm } from './types'

const told = { speaker: 'narrator', person: 'third', address: 'none', shots: {} } as const
const toViewer = { speaker: 'narrator', person: 'second', address: 'viewer', shots: {} } as const
const byCreator = { speaker: 'protagonist', person: 'first', address: 'viewer' } as const
const observes = { wideMin: 1 / 2, noFaceToCamera: true }

const VIDEO_FORMS: Readonly<Record<string, VideoForm>> = {
  vlog: {
    ...byCreator,
    pictures: PICTURE_RULES.vlog,
    shots: { toCameraMin: 1 / 3, otherViewMin: 1 / 4, protagonistMin: 0.8 },
    pace: 'brisk',
    music: { mood: 'light, upbeat, friendly acoustic bed, quiet under the voice', intensity: 'low' },
  },
  advert: {
    ...toViewer,
    concepts: ADVERT_CONCEPTS,
    pictures: PICTURE_RULES.advert,
    shots: { productMin: 2 / 3, closesOnProduct: true, hookShot: true, walkMax: 1, viewsFree: true },
    pace: 'fast',
    maxLineSeconds: 4,
    cuts: 'always',
    music: { mood: 'bright, upbeat, confident, modern', intensity: 'mid' },
  },
  advertPortrait: {
    ...byCreator,
    concepts: ADVERT_CONCEPTS,
    pictures: PICTURE_RULES.advertPortrait,
    shots: {
      productMin: 2 / 3,
      closesOnProduct: true,
      closesWithCreator: true,
      hookShot: true,
      walkMax: 0,
      toCameraMin: 1 / 2,
      viewsFree: true,
    },
    pace: 'fast',
    maxLineSeconds: 3,
    cuts: 'always',
    subtitles: { position: 'lower' },
    music: { mood: 'punchy, trending, upbeat, modern', intensity: 'mid' },
  },
  explain: {
    ...toViewer,
    pictures: PICTURE_RULES.explain,
    pace: 'steady',
    music: { mood: 'light, curious, minimal electronic bed', intensity: 'low' },
  },
  lesson: {
    ...toViewer,
    pictures: PICTURE_RULES.lesson,
    pace: 'steady',
    music: { mood: 'calm, warm, unobtrusive bed', intensity: 'low' },
  },
  doc: {
    ...told,
    pictures: PICTURE_RULES.doc,
    shots: observes,
    pace: 'slow',
    music: { mood: 'sparse, atmospheric, orchestral, restrained', intensity: 'low' },
  },
  naturedoc: {
    ...told,
    pictures: PICTURE_RULES.naturedoc,
    shots: observes,
    pace: 'slow',
    music: { mood: 'sparse, atmospheric, orchestral, wondering', intensity: 'low' },
  },
  news: { ...told, pictures: PICTURE_RULES.news, shots: observes, pace: 'steady', music: null },
  travel: {
    ...toViewer,
    pictures: PICTURE_RULES.travel,
    shots: { otherViewMin: 1 / 4 },
    pace: 'unhurried',
    music: { mood: 'warm, travelling, acoustic, sunlit', intensity: 'low' },
  },
  story: {
    ...told,
    pictures: PICTURE_RULES.story,
    pace: 'natural',
    music: { mood: 'cinematic, following the feeling of each scene', intensity: 'mid' },
  },
}

function isPortraitRatio(ratioId?: string | null): boolean {
  const [, width, height] = /^(\d+)\s*[:x]\s*(\d+)$/.exec((ratioId ?? '').trim()) ?? []
  return Number(width) < Number(height)
}

interface FormOptions {
  ratioId?: string | null
  rhythm?: ReferenceStyleMeasure | null
}

/** The form of a video, in the rhythm of its reference film when there is one. */
export function videoFormFor(typeId?: string | null, { ratioId, rhythm }: FormOptions = {}): VideoForm {
  const id = typeId === 'advert' && isPortraitRatio(ratioId) ? 'advertPortrait' : (typeId ?? '')
  const form = Object.hasOwn(VIDEO_FORMS, id) ? VIDEO_FORMS[id]! : VIDEO_FORMS.story!
  return rhythm ? applyReferenceRhythm(form, rhythm) : form
}
