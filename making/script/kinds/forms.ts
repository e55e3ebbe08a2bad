/*
 * Describes how each kind of video is told, filmed, cut and scored, and picks the description for
 * a request. The shared bases are spread into a table of forms, and videoFormFor looks up one
 * entry by type id. It swaps in the portrait form for tall adverts and falls back to "story" for
 * ids without an entry. If a reference film was measured, applyReferenceRhythm then adjusts the
 * pace, the line length and the place of the subtitles. Without a measure the caller gets the
 * table's own object, not a copy, so it must not be changed.
 */
import type { ReferenceStyleMeasure } from '../records'
import { ADVERT_CONCEPTS } from './concepts'
import { applyReferenceRhythm } from './rhythm'
import type { VideoForm } from './types'

/**
 * A form that gives its own "shots" replaces this empty object whole; the two are not merged. It
 * is there for forms that set no limits, such as "story".
 */
const told = { speaker: 'narrator', person: 'third', address: 'none', shots: {} } as const
const toViewer = { speaker: 'narrator', person: 'second', address: 'viewer', shots: {} } as const
/**
 * Unlike the two bases above, this one brings no "shots": "vlog" and "advertPortrait", which
 * spread it, give their own.
 */
const byCreator = { speaker: 'protagonist', person: 'first', address: 'viewer' } as const
/**
 * Shared by "doc", "naturedoc" and "news", so a change here reaches all three. The half is the
 * same share that the first two ask for in words: at least half the pictures "wide" or "full".
 */
const observes = { wideMin: 1 / 2, noFaceToCamera: true }

/**
 * The text in "pictures" and the numbers beside it state the same rules twice and have to be
 * changed together. In "advert", productMin 2 / 3 is "at least two of every three pictures",
 * walkMax 1 is "at most one walking picture" and maxLineSeconds 4 is the upper end of "2 to 4
 * seconds". Shares are fractions of all pictures, while walkMax is a count. "story" leaves
 * "pictures" empty and sets no limits, which suits its second job as the fallback.
 */
const VIDEO_FORMS: Readonly<Record<string, VideoForm>> = {
  vlog: {
    ...byCreator,
    pictures: `A VLOG is filmed by the person in it. There are only two kinds of picture. One: the vlogger talking to the camera — "medium" or "close", "facing": "front", the camera at arm's length and handheld, the place behind them. Two: what they look at or walk into — seen from behind ("facing": "back", "travel": "away") or over their shoulder. The first picture is the vlogger greeting the camera in the place. A "wide" is only for arriving somewhere. Every picture has the vlogger in it or is what the vlogger sees.`,
    shots: { toCameraMin: 1 / 3, otherViewMin: 1 / 4, protagonistMin: 0.8 },
    pace: 'brisk',
    music: { mood: 'light, upbeat, friendly acoustic bed, quiet under the voice', intensity: 'low' },
  },
  advert: {
    ...toViewer,
    concepts: ADVERT_CONCEPTS,
    pictures: `An ADVERT is pictures of the PRODUCT, cut fast. Picture one is the hook: "close" or "medium", the product working or the viewer's itch on a face — never a "wide", never someone walking. The product is the subject of at least two of every three pictures: a hand opening, spooning, pouring, holding it to the light, its label readable; a "detail" of it; a "close" of the moment it works; a "medium" of a person enjoying the result. A person uses the product and never replaces it. One clear thing per picture, 2 to 4 seconds each; push-ins and reveals; bright, clean light. At most one walking picture in the whole advert. The last picture is the PACK SHOT: the product alone, "detail" or "close", "facing": "front", nobody in frame, a clean surface, the label to the camera — the name and the call to action are said over it.`,
    shots: { productMin: 2 / 3, closesOnProduct: true, hookShot: true, walkMax: 1, viewsFree: true },
    pace: 'fast',
    maxLineSeconds: 4,
    cuts: 'always',
    music: { mood: 'bright, upbeat, confident, modern', intensity: 'mid' },
  },
  advertPortrait: {
    ...byCreator,
    concepts: ADVERT_CONCEPTS,
    pictures: `A PORTRAIT ADVERT is a creator talking to the camera at arm's length, phone-style, 9:16. Picture one is the creator, "close" or "medium", "facing": "front", holding the product up to the lens within the first three seconds — never a "wide", never walking. At least half the pictures are the creator to camera; the others are what the creator's hands do with the product, "close" or "detail", from their point of view. The product is the subject of at least two of every three pictures. 2 to 3 seconds each, handheld, bright, unpolished. The last picture is the creator holding the product up to the lens, "close", saying the call to action, the label to the camera.`,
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
    pictures: `An EXPLAINER shows the thing being explained DOING what is explained: the cause in one picture, its effect in the next. Clean, uncluttered pictures at the scale of the sentence — a "detail" whenever a mechanism is named. No people looking at the camera. No story.`,
    pace: 'steady',
    music: { mood: 'light, curious, minimal electronic bed', intensity: 'low' },
  },
  lesson: {
    ...toViewer,
    pictures: `A LESSON shows the MECHANISM of every sentence: the thing happening, the cutaway, the comparison side by side, the before and the after. A picture in which the subject is merely present is a wasted picture. No people looking at the camera. No story.`,
    pace: 'steady',
    music: { mood: 'calm, warm, unobtrusive bed', intensity: 'low' },
  },
  doc: {
    ...told,
    pictures: `A DOCUMENTARY observes. The real subject does the real thing, seen from a distance on a long lens. At least half the pictures are "wide" or "full". Nobody looks at or speaks to the camera. A "detail" only when the narrator names one. Slow, held pictures.`,
    shots: observes,
    pace: 'slow',
    music: { mood: 'sparse, atmospheric, orchestral, restrained', intensity: 'low' },
  },
  naturedoc: {
    ...told,
    pictures: `A NATURE DOCUMENTARY observes an animal or a place on a long lens, from a distance, with no human anywhere. At least half the pictures are "wide" or "full": the creature in its place. A "close" only for a behaviour that the narrator names. Slow, held pictures, in the light of the hour.`,
    shots: observes,
    pace: 'slow',
    music: { mood: 'sparse, atmospheric, orchestral, wondering', intensity: 'low' },
  },
  news: {
    ...told,
    pictures: `A NEWS PIECE is B-roll under a newsreader: the place where it happened, the thing it happened to, the people it affects — "wide" and "full" pictures of what is actually there. Nobody performs for the camera; no protagonist, no drama. Neutral, even light.`,
    shots: observes,
    pace: 'steady',
    music: null,
  },
  travel: {
    ...toViewer,
    pictures: `A TRAVEL FILM arrives. The first picture of every stop is "wide": the place as one first sees it. Then the specific detail the sentence names, "close" or "detail". A traveller is seen from behind, walking into the place ("facing": "back", "travel": "away"), and faces the camera only when they are the point.`,
    shots: { otherViewMin: 1 / 4 },
    pace: 'unhurried',
    music: { mood: 'warm, travelling, acoustic, sunlit', intensity: 'low' },
  },
  story: {
    ...told,
    pictures: '',
    pace: 'natural',
    music: { mood: 'cinematic, following the feeling of each scene', intensity: 'mid' },
  },
}

/**
 * Reads ratios such as "9:16" or "1080x1920", with spaces allowed around the separator. A square
 * is not portrait, and neither is a ratio that is null, empty or written in another way, such as
 * with decimals.
 */
function isPortraitRatio(ratioId?: string | null): boolean {
  // Without a match the empty array leaves both parts undefined. They become NaN below, and a
  // comparison with NaN is false.
  const [, width, height] = /^(\d+)\s*[:x]\s*(\d+)$/.exec((ratioId ?? '').trim()) ?? []
  // The parts have to be compared as numbers: as strings, "9" sorts after "16" and 9:16 would pass
  // for landscape.
  return Number(width) < Number(height)
}

/**
 * The ratio makes a difference for adverts alone. The rhythm applies to whichever form was chosen.
 */
interface FormOptions {
  ratioId?: string | null
  rhythm?: ReferenceStyleMeasure | null
}

/** The form of a video, in the rhythm of its reference film when there is one. */
export function videoFormFor(typeId?: string | null, { ratioId, rhythm }: FormOptions = {}): VideoForm {
  // A missing type id becomes an empty string, which is no key of the table and so leads to
  // "story".
  const id = typeId === 'advert' && isPortraitRatio(ratioId) ? 'advertPortrait' : (typeId ?? '')
  // Object.hasOwn keeps out names that plain objects inherit: "toString" would otherwise yield a
  // function instead of a form. An id such as "series", which has no entry, gets the form of
  // "story" here.
  const form = Object.hasOwn(VIDEO_FORMS, id) ? VIDEO_FORMS[id]! : VIDEO_FORMS.story!
  // The rhythm goes on last, after the portrait form was chosen, so that its line length is
  // weighed against the limit of the right form.
  return rhythm ? applyReferenceRhythm(form, rhythm) : form
}
