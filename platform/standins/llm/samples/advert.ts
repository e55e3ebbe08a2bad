/*
 * Holds a complete script for a short German advert: the brief, and the answers that a language
 * model would give to it. The outline names the people, things and places, and the scenes refer
 * back to them by id, so an id has to be changed in all places together. Narration and scenes
 * follow the order of the outline: pasta in the kitchen, eating at the table, the empty plate. The
 * texts that are spoken or shown are in German, the descriptions of pictures and sounds in
 * English.
 */
import type { ScriptSample } from './types'
import { answersOf, character, environment, object, planned, scenesOf, spoken } from './written'

/**
 * Each planned scene names a place by its entity id and a part of the spine by its key: "promise",
 * "proof" and "call_to_action" must therefore exist above. The kitchen serves the first scene, the
 * table the other two.
 */
const outline = {
  title: 'Rossi gegen Dienstag',
  logline: 'Ein Teller Nudeln, der schmeckt wie jeder Dienstag, und ein Löffel Chiliöl.',
  style_bible: {
    look: 'phone video in a real kitchen, bright window light, honest colours',
    palette: ['chili red', 'white', 'warm wood'],
    camera: 'handheld at arm length',
    grade: 'bright, natural',
    negative: 'studio backdrop, text overlays',
  },
  spine: {
    concept: 'PROBLEM → SOLUTION',
    itch: 'Mia sitzt vor Nudeln mit Butter und kaut, als wäre es Papier',
    promise: 'Ein Löffel Rossi Chiliöl macht aus den Nudeln ein Essen',
    proof: 'Mia nimmt noch eine Gabel, bevor sie weiterredet, weil es nach Rossi Chiliöl schmeckt',
    call_to_action: 'Hol dir Rossi Chiliöl, bevor wieder Dienstag ist',
  },
  entities: [
    character('mia', 'Mia', {
      descriptor: 'woman of twenty-eight, round face, curly black hair in a messy bun, quick eyes',
      wardrobe: 'light blue oversized shirt with rolled sleeves, grey jogging trousers, white socks',
      voice: 'female',
      voice_age: 'young',
      voice_quality: 'warm, quick',
    }),
    object('oil', 'Rossi Chiliöl', {
      descriptor: 'one small round glass jar, red oil with chili flakes, white paper label, black lid',
    }),
    environment('kitchen', 'Küche', {
      descriptor: 'small bright kitchen, white tiles, wooden worktop, one plate of plain pasta',
      anchors: ['the window', 'the stove', 'the wooden worktop'],
      lighting: 'soft daylight from the window',
      ambience: 'a fridge hums',
    }),
    environment('table', 'Esstisch', {
      descriptor: 'small wooden table beside a window with herbs on the sill',
      anchors: ['the herbs on the sill', 'the wooden chair', 'the yellow lamp'],
      lighting: 'soft daylight from the side',
      ambience: 'birds outside',
    }),
  ],
  scene_outline: [
    planned('Papier mit Butter', 'kitchen', 'promise', {
      beat: 'Mia hält das Glas in die Kamera und löffelt Öl auf blasse Nudeln.',
      outcome: 'Die Nudeln sind rot.',
    }),
    planned('Die Gabel redet mit', 'table', 'proof', {
      beat: 'Mia isst weiter, statt weiterzureden.',
      outcome: 'Der Teller ist leer.',
    }),
    planned('Vor Dienstag', 'table', 'call_to_action', {
      beat: 'Mia hält das Glas noch einmal in die Linse.',
      outcome: 'Man weiß, was man kaufen soll.',
    }),
  ],
}

/**
 * One paragraph for each planned scene, parted by empty lines, so adding or joining paragraphs
 * breaks the match. The 35 words fill the brief's twenty seconds at 1.75 words per second. The
 * last sentence repeats the spine's call to action word for word.
 */
const narration = `Schmecken deine Nudeln auch nach Papier? Ich gebe einen Löffel Rossi Chiliöl drüber.

Mehr braucht es nicht. Moment, ich muss kurz kauen.

Okay, mein Teller ist leer. Hol dir Rossi Chiliöl, bevor wieder Dienstag ist.`

/**
 * What the shots of this advert have in common: Mia and the jar, turned to the viewer, at a fast
 * pace. Both ids come from the outline.
 */
const toLens = {
  entity_ids: ['mia', 'oil'],
  facing: 'front',
  pace: 'fast',
  secondary_motion: 'the picture shakes a little',
}
/**
 * Bound once to the shared values; all three scenes are made with it.
 */
const scene = scenesOf(toLens)
/**
 * For shots without a face: the jar is the only entity and the expression is empty. The hand is
 * described under `others` instead, with the light blue sleeve that fits Mia's shirt in the
 * outline.
 */
const hands = { entity_ids: ['oil'], expression: '' }
/**
 * Used in each of the four shots that show Mia, so she stays on the same side from cut to cut; the
 * two shots of hands have no stage.
 */
const atLeft = [{ id: 'mia', side: 'left', faces: 'camera', depth: 'near' }]

/**
 * The second shot brings about the outcome planned for this scene: the pale pasta of the first one
 * turns red. The first has to show it pale, or there would be nothing to compare.
 */
const paper = scene('bright window light from the left', [
  {
    seen: ['medium', 'master'],
    action: 'Mia, a plate of pale pasta, and a red jar right in front of the lens',
    subject_action: 'Mia pushes the jar of Rossi Chiliöl right up to the lens',
    proves: 'the red jar covers half of the pale plate',
    camera: 'push in',
    stage: atLeft,
    ends_with: 'the label fills half the frame',
    expression: 'one eyebrow up',
    sfx: 'glass knocks against the phone',
  },
  {
    ...hands,
    seen: ['detail', 'pov'],
    action: 'red oil runs over white pasta',
    others: 'a hand with a spoon, in a light blue sleeve',
    subject_action: 'A spoon pours glowing Rossi Chiliöl over the pasta and it turns red',
    proves: 'white pasta turns red in a second',
    camera: 'dive with',
    ends_with: 'red pasta, oil still running',
    sfx: 'oil drips and sizzles',
  },
])

/**
 * Begins with the lid going back onto the jar that was poured from before, so it is closed when
 * Mia holds it up in the last scene. The second shot carries the proof: she eats on instead of
 * talking, which fits the pause for chewing in the narration.
 */
const fork = scene('soft midday light from the window', [
  {
    ...hands,
    seen: ['close', 'left'],
    action: 'the jar and one spoon',
    others: 'one hand in a light blue sleeve',
    subject_action: 'A hand twists the black lid back onto the Rossi Chiliöl jar',
    proves: 'the jar is still nearly full',
    camera: 'push in',
    ends_with: 'the closed jar beside the plate',
    sfx: 'a lid screws shut',
  },
  {
    seen: ['medium', 'master'],
    action: 'Mia with a full mouth, one finger up',
    subject_action: 'Mia throws a hand up at the lens to stop us and lifts the next fork',
    proves: 'she would rather eat than talk',
    camera: 'arc around',
    stage: atLeft,
    ends_with: 'pasta hangs from her fork',
    expression: 'blissful, mouth full',
    sfx: 'a fork scrapes the plate',
  },
])

/**
 * Same table as before but later light, which explains why the plate is empty now. The order
 * matters: first the plate, as the narration says that it is empty, then the jar for the call to
 * buy. The last shot alone has `lettering`, spelled like the name of the jar in the outline,
 * because there the label has to be readable.
 */
const tuesday = scene('warm late afternoon light from the window', [
  {
    seen: ['medium', 'right'],
    action: 'the empty plate, red traces on it, the jar beside her face',
    subject_action: 'Mia spins the empty plate towards the lens and holds the jar beside it',
    proves: 'nothing is left but red streaks',
    camera: 'tilt down',
    stage: atLeft,
    ends_with: 'an empty plate with red streaks',
    expression: 'proud, licking her lips',
    sfx: 'a plate clinks',
  },
  {
    seen: ['close', 'master'],
    action: 'Mia and the label, both looking at us',
    lettering: 'Rossi Chiliöl',
    subject_action: 'Mia thrusts the Rossi Chiliöl jar at the lens, label first',
    proves: 'the name on the label can be read',
    camera: 'move in close',
    stage: atLeft,
    ends_with: 'the label sharp, her grin behind it',
    expression: 'grinning, dead serious',
    sfx: 'a finger taps on glass',
  },
])

/** An advert for phones in German, twenty seconds long. */
export const ADVERT: ScriptSample = {
  brief: {
    prompt: 'Werbung für Rossi Chiliöl: macht langweilige Nudeln gut',
    videoTypeId: 'advert',
    language: 'de',
    targetSeconds: 20,
    ratioId: '9:16',
  },
  answers: answersOf(outline, spoken(narration), [paper, fork, tuesday]),
}
