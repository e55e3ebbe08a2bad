// What breaks a rule and may, with its reason; and what breaks one and must not any more, until it is mended.

export interface Exception {
  /** Name of the edit, or its beginning. */
  edit: string
  /**
   * Compared as a whole, unlike the edit, with '*' for every rule. Taking an edit back is listed
   * as 'opposite', and the comparison with a nested composition as 'nested'.
   */
  rule: string
  /** Only in this film. */
  timeline?: string
  /**
   * For the reader only; matching doesn't look at it.
   */
  why: string
}

/**
 * Shared by the entries where a transition is lost when its clip is taken out and put back.
 */
const OF_ITS_CUT = 'A transition belongs to its cut and ends with it.'

/**
 * Has to be the exact name of the timeline. Several entries use it, and a differing letter in one
 * of them would make that entry match nothing.
 */
const IN_PICTURES = 'sounds in their pictures fade'

/**
 * The order has no meaning, as one matching entry is enough. An entry without a timeline holds in
 * all of them, so name one wherever the reason depends on the film. Mind the similar names:
 * 'speed: 2x' is the edit by itself, 'speed 2x, then 1x' the pair that goes there and back.
 */
export const ALLOWED: Exception[] = [
  { edit: 'playback.multicam', rule: '*', why: 'Another camera is seen from there on.' },
  ...[
    'titles and music',
    'groups and locks',
    'titles with Sync Lock, ripple edits on',
    'names, captions, a voice, a group and a drawn mix',
  ].map((timeline) => ({
    edit: 'speed 2x, then 1x',
    rule: 'opposite',
    timeline,
    why: 'A title keeps its length, and moves within a picture that has become short.',
  })),
  {
    edit: 'trim the start by mouse',
    rule: 'opposite',
    timeline: 'titles and music',
    why: 'The logo has come to begin with its picture, and what does so stays at that cut.',
  },
  ...['trim the end by mouse', 'speed 2x, then 1x'].map((edit) => ({
    edit,
    rule: 'opposite',
    timeline: 'captions and a look over the film',
    why: 'The same with the look.',
  })),
  { edit: 'Ctrl+X, then', rule: 'opposite', timeline: IN_PICTURES, why: OF_ITS_CUT },
  { edit: 'Ctrl+X, then', rule: 'opposite', timeline: 'transitions', why: OF_ITS_CUT },
  { edit: 'Ctrl+X, then', rule: 'opposite', timeline: 'sound fades', why: OF_ITS_CUT },
  { edit: 'Ctrl+X, then', rule: 'opposite', timeline: 'upright at 29.97', why: OF_ITS_CUT },
  { edit: 'to the front, and back', rule: 'opposite', why: OF_ITS_CUT },
  {
    edit: 'duplicate, then',
    rule: 'opposite',
    timeline: 'transitions',
    why: 'The copy comes between two clips that were mixed.',
  },
  ...['sound fades', IN_PICTURES].map((timeline) => ({
    edit: 'duplicate, then',
    rule: 'opposite',
    timeline,
    why: 'The same with their sounds.',
  })),
  { edit: 'duplicate, then', rule: 'opposite', timeline: 'upright at 29.97', why: 'The same.' },
  ...['L-cut', 'a picture laid over an interview', 'names, captions, a voice, a group and a drawn mix'].map(
    (timeline) => ({
      edit: 'duplicate, then',
      rule: 'opposite',
      timeline,
      why: 'The last words over the next picture are left to the copy: both would speak at once.',
    }),
  ),
  {
    edit: 'timeline.rippleDelete',
    rule: 'music that is not meant plays on where it is',
    timeline: 'another sound behind its own',
    why: 'The track of the deleted sound closes its gap too.',
  },
  {
    edit: 'timeline.rippleDelete',
    rule: 'who is not meant is still there, and moves as a whole',
    timeline: 'J-cut',
    why: 'With its picture at the beginning of the film, what a sound has before it is not heard.',
  },
  {
    edit: 'edit.paste',
    rule: 'a picture and its own sound stay in step',
    timeline: 'a multicam cut inside',
    why: 'Cameras below a cut are covered and silent; what is heard of them there is the copy.',
  },
  ...[
    'a locked picture',
    'a locked picture, its sound beside it',
    'a locked picture over the film, its sound beside it',
  ].flatMap((timeline) => [
    {
      edit: 'duplicate, then',
      rule: 'opposite',
      timeline,
      why: 'What is locked is copied with its lock, and never taken away.',
    },
    {
      edit: 'timeline.extract',
      rule: 'no new black on the main track',
      timeline,
      why: 'What is locked stays where it is, and the gap before it.',
    },
  ]),
  ...['timeline.rippleDelete', 'speed: 2x'].map((edit) => ({
    edit,
    rule: 'who is not meant is still there, and moves as a whole',
    timeline: 'a picture laid over an interview',
    why: 'The voice below goes with the time that is taken out of the film.',
  })),
]

/** Faults that are not mended yet. */
export const KNOWN: Exception[] = []

/**
 * All three parts must match. 'Ctrl+X, then' covers 'Ctrl+X, then Ctrl+V there', but only for the
 * rule 'opposite' and in the timeline it names. Because the edit is matched by its beginning, a
 * short entry reaches further than it seems: 'timeline.split' would excuse 'timeline.splitAll'
 * too. The timeline has no such leeway and must be equal.
 */
export const isExcepted = (list: readonly Exception[], edit: string, rule: string, timeline: string) =>
  list.some(
    (one) =>
      edit.startsWith(one.edit) &&
      (one.rule === '*' || one.rule === rule) &&
      (!one.timeline || one.timeline === timeline),
  )
