/*
 * Builds the answers for a half-minute film in which Lea talks into her own phone. The outline
 * sets people, things and places, the text holds what she says, and the shots are written straight
 * into VLOG. Two presets cover the ways the camera sees her, from the front and from behind, and a
 * shot adds what is special to it. Planned scenes, paragraphs and lists of shots run in the same
 * order, three of each.
 */
import type { ScriptSample } from './types'
import { answersOf, character, environment, object, planned, scenesOf, spoken } from './written'

/**
 * Lea has voice fields because she speaks herself. Anchors are plain strings here, without side
 * and depth. 'street' serves the first two scenes and 'shop' the third, so the lists of shots in
 * VLOG have to keep that order. No scene is planned for snag; the closed bakery is shown at the
 * start of the scene for find.
 */
const outline = {
  title: 'Sechs Uhr, Franzbrötchen',
  logline: 'Lea sucht vor Sonnenaufgang das beste Franzbrötchen Hamburgs.',
  style_bible: {
    look: 'handheld phone video, honest morning light',
    palette: ['street lamp orange', 'wet asphalt blue'],
    camera: 'handheld at arm length',
    grade: 'natural',
    negative: 'studio light, text overlays',
  },
  spine: {
    plan: 'Lea will um sechs Uhr früh das beste Franzbrötchen finden, bevor die Schlangen kommen',
    snag: 'Der Bäcker, von dem alle reden, hat geschlossen',
    find: 'Ein warmes Franzbrötchen aus einer Bäckerei ohne Schild',
    takeaway: 'Lea zieht um, und zwar in diese Bäckerei',
  },
  entities: [
    character('lea', 'Lea', {
      descriptor:
        'woman of twenty-five, round glasses, dark curls under a woolly hat, pink cheeks from the cold',
      wardrobe: 'mustard rain jacket, thick green scarf, blue jeans, muddy white trainers',
      voice: 'female',
      voice_age: 'young',
      voice_quality: 'bright, a bit hoarse',
    }),
    object('bun', 'Franzbrötchen', {
      descriptor: 'one flat caramelised cinnamon bun, steaming, in white paper',
    }),
    environment('street', 'Straße', {
      descriptor: 'narrow wet street before dawn, brick houses, closed shops',
      anchors: ['the street lamp', 'the iron shutter', 'the parked bicycle'],
      lighting: 'orange street lamps',
      ambience: 'light rain, a far train',
    }),
    environment('shop', 'Bäckerei', {
      descriptor: 'tiny bakery with one glass counter and steamed-up windows',
      anchors: ['the glass counter', 'the oven door', 'the steamed-up window'],
      lighting: 'warm bulbs over the counter',
      ambience: 'an oven hums',
    }),
  ],
  scene_outline: [
    planned('Viel zu früh', 'street', 'plan', {
      beat: 'Lea steht im Dunkeln auf der Straße und läuft los.',
      outcome: 'Sie ist unterwegs.',
    }),
    planned('Zu und offen', 'street', 'find', {
      beat: 'Lea steht vor einem Rollladen und riecht den nächsten Bäcker.',
      outcome: 'Sie hat ein warmes Franzbrötchen in der Hand.',
    }),
    planned('Das Urteil', 'shop', 'takeaway', {
      beat: 'Lea beißt ab und will nicht mehr gehen.',
      outcome: 'Sie bleibt.',
    }),
  ],
}

/**
 * Two sentences in each paragraph meet two shots in each scene: the bakery that is still closed
 * falls on the shaken shutter, the next sentence on the steaming bun. Adding a sentence or moving
 * a blank line breaks that pairing.
 */
const words = `Okay, es ist sechs Uhr früh, und ich will das beste Franzbrötchen Hamburgs finden. Kommst du mit?

Der erste Bäcker hat noch zu. Egal, ich rieche schon den nächsten um die Ecke, und dieses Ding ist noch warm.

Mein Urteil nach drei Bissen: Ich ziehe um. Nach Hamburg, und zwar in diese Bäckerei.`

/**
 * The usual view, with Lea near and facing the camera. The shutter shot, which doesn't list her,
 * sets entity_ids to 'street' and stage to an empty list, because both name Lea here.
 */
const toLens = {
  entity_ids: ['lea'],
  framing: 'medium',
  facing: 'front',
  viewpoint: 'master',
  pace: 'brisk',
  stage: [{ id: 'lea', side: 'centre', faces: 'camera', depth: 'near' }],
  secondary_motion: 'the picture bobs with her steps',
}
/**
 * One call serves the whole film; a shot then writes down what departs from toLens, such as
 * framing 'close' for the bun.
 */
const scene = scenesOf(toLens)
/**
 * These three values describe one view and have to change together: her back, over her shoulder,
 * facing away. Framing and pace aren't repeated, as toLens has them. It is spread at the head of
 * the second and the last shot, so keys written after it would win.
 */
const fromBehind = {
  facing: 'back',
  viewpoint: 'over_shoulder',
  stage: [{ id: 'lea', side: 'centre', faces: 'away', depth: 'near' }],
}

/** A vlog of half a minute in German, spoken by the one who films it. */
export const VLOG: ScriptSample = {
  brief: {
    prompt: 'Vlog: Lea sucht das beste Franzbrötchen in Hamburg',
    videoTypeId: 'vlog',
    language: 'de',
    targetSeconds: 30,
    ratioId: '16:9',
  },
  answers: answersOf(outline, spoken(words), [
    scene('orange street lamps before dawn', [
      {
        action: 'Lea grins into her phone on a dark wet street',
        subject_action: 'Lea throws one arm out at the dark street behind her',
        proves: 'not one window is lit behind her',
        camera: 'lead from the front',
        ends_with: 'her arm points down the empty street',
        expression: 'awake, far too cheerful',
      },
      {
        ...fromBehind,
        action: 'over her shoulder, the street ahead',
        subject_action: 'Lea marches off and splashes through a puddle',
        proves: 'she does not wait for an answer',
        camera: 'point-of-view forward',
        ends_with: 'rings spread in the puddle',
        expression: 'in a hurry',
      },
    ]),
    scene('orange street lamps and a first grey in the sky', [
      {
        entity_ids: ['street'],
        stage: [],
        viewpoint: 'pov',
        others: 'one hand in a mustard sleeve',
        lettering: 'Geschlossen',
        action: 'an iron shutter, a paper sign on it',
        subject_action: 'A hand shakes the iron shutter and rain drops burst off it',
        proves: 'the shutter does not open',
        camera: 'tilt down',
        ends_with: 'the hand lets go of the shutter',
      },
      {
        entity_ids: ['lea', 'bun'],
        framing: 'close',
        action: 'Lea and a steaming bun right in front of the lens',
        subject_action: 'Lea lifts the steaming bun up to the lens and her glasses fog over',
        proves: 'steam clouds her glasses',
        camera: 'move in close',
        ends_with: 'white glasses over a grin',
        expression: 'blissful',
      },
    ]),
    scene('warm bulbs over the counter', [
      {
        action: 'Lea in a tiny warm bakery, half a bun left',
        subject_action: 'Lea slams the empty paper bag on the counter',
        proves: 'not a crumb falls out of the bag',
        camera: 'arc around',
        ends_with: 'a flat paper bag on the glass',
        expression: 'solemn, sugar on her chin',
      },
      {
        ...fromBehind,
        action: 'Lea has moved in behind the counter',
        subject_action: 'Lea pulls a stool up to the counter and drops onto it',
        proves: 'she hangs her jacket over the stool',
        camera: 'crane up to reveal',
        ends_with: 'Lea sits as if she lived here',
        expression: 'at home',
      },
    ]),
  ]),
}
