/*
 * Lays down one whole film as plain data: the request for it and the answers that make it up. The
 * outline sets the entities and three scenes, the narration gives each scene a paragraph, and the
 * lists of shots give each sentence a picture. Nothing here checks that these agree, so ids,
 * counts and order have to be kept in step by hand. At the end `answersOf` joins them into six
 * answers: one for the outline, two for the spoken text and three for the scenes. All of it is
 * built once, when the module loads.
 */
import type { ScriptSample } from './types'
import { answersOf, character, environment, object, planned, scenesOf, spoken } from './written'

/**
 * The ids given to entities here are what shots use in `stage`, `entity_ids` and `target`, and the
 * second argument of `planned` is the id of an environment, so renaming one means changing it in
 * all these places. The third argument names the part of `spine` that a scene tells: question,
 * links and answer come once each. The order of `scene_outline` matters too, since `answersOf`
 * takes the title for each list of shots by index: the second list is filed under "SCENE: Der Test
 * mit der Decke". A title can be reworded here alone, because it is read from this object.
 */
const outline = {
  title: 'Das Streifenrätsel',
  logline: 'Ein Zebra fällt jedem Löwen auf. Sein Fell ist für einen ganz anderen Feind gemacht.',
  style_bible: {
    look: 'crisp natural history photography, warm dust in low sun, shallow depth of field',
    palette: ['straw yellow', 'black', 'white', 'dusty blue'],
    camera: 'long lens, smooth and unhurried',
    grade: 'warm highlights, clean blacks',
    negative: 'text, logos, cartoon animals',
  },
  spine: {
    question: 'Warum trägt ein Zebra Streifen, mit denen es jeder Löwe von Weitem sieht?',
    answer: 'Ein Zebra trägt Streifen, weil eine Bremse auf ihnen die Landung verpasst.',
    links: [
      {
        cause: 'Forscher ziehen einem Pferd eine gestreifte Decke über',
        effect: 'Auf dem nackten Kopf landen Bremsen wie immer, auf der Decke fast keine',
      },
      {
        cause: 'Die Bremse fliegt auf das Muster zu, und es verschwimmt',
        effect: 'Sie wird nicht langsamer und prallt ab, statt zu stechen',
      },
    ],
  },
  entities: [
    character('zebra', 'Zebra', {
      animal: true,
      descriptor:
        'adult plains zebra, compact, sharp black and white stripes down to the hooves, short upright mane',
      real: true,
    }),
    character('lion', 'Löwe', {
      animal: true,
      descriptor: 'male lion, dark thick mane, a scar over the left eye, sand-coloured coat',
      real: true,
    }),
    character('horse', 'Pferd', {
      animal: true,
      descriptor: 'brown warmblood horse, white blaze on the forehead, black mane and tail',
      real: true,
    }),
    character('researcher', 'Forscherin', {
      descriptor: 'woman of about fifty, short grey hair, sunburnt, laughing lines round the eyes',
      wardrobe: 'faded green field shirt, beige trousers with many pockets, brown leather boots',
    }),
    object('horsefly', 'Bremse', {
      descriptor: 'a horsefly, two centimetres long, huge green eyes, grey wings',
      real: true,
    }),
    object('blanket', 'Decke', {
      descriptor: 'a thin horse blanket with black and white zebra stripes, from neck to tail',
    }),
    environment('savanna', 'Savanne', {
      descriptor: 'flat yellow grassland in the last hour of sun, dust in the air',
      anchors: [
        { name: 'the acacia tree', side: 'left', depth: 'back' },
        { name: 'the termite mound', side: 'right', depth: 'middle' },
        { name: 'the dry riverbed', side: 'centre', depth: 'front' },
      ],
      lighting: 'low warm sun from the left',
      ambience: 'wind in dry grass, crickets',
    }),
    environment('paddock', 'Koppel', {
      descriptor: 'small sandy paddock behind a stable at noon, hot and still',
      anchors: [
        { name: 'the wooden gate', side: 'left', depth: 'back' },
        { name: 'the water trough', side: 'right', depth: 'front' },
        { name: 'the stable wall', side: 'centre', depth: 'back' },
      ],
      lighting: 'hard sun from above',
      ambience: 'buzzing flies, a chain on the gate',
    }),
  ],
  scene_outline: [
    planned('Ein schlechtes Versteck', 'savanna', 'question', {
      beat: 'Ein Zebra läuft über das gelbe Gras, und ein Löwe hebt sofort den Kopf.',
      outcome: 'Tarnung kann nicht der Grund für die Streifen sein.',
    }),
    planned('Der Test mit der Decke', 'paddock', 'links', {
      beat: 'Eine Forscherin wirft einem Pferd eine gestreifte Decke über und zählt Bremsen.',
      outcome: 'Bremsen können auf Streifen nicht landen.',
    }),
    planned('Wer wirklich getäuscht wird', 'savanna', 'answer', {
      beat: 'Eine Bremse prallt vom Zebra ab, und das Zebra frisst in Ruhe weiter.',
      outcome: 'Das auffälligste Fell der Savanne ist doch ein Versteck.',
    }),
  ],
  music: { present: true, mood: 'light, curious, plucked strings', intensity: 'low' },
}

/**
 * The paragraphs stand for the scenes in the order of the outline, and their sentences are matched
 * by the shots below: 3, 5 and 3 sentences for the 3, 5 and 3 pictures of `hiding`, `test` and
 * `fooled`. Splitting or joining a sentence therefore also means adding or removing a shot at the
 * same place. The blank lines between paragraphs are part of the text, and so would be any
 * indentation, which is why the lines start at the margin.
 */
const narration = `Ein Zebra versteckt sich in der Savanne so gut wie ein Zebrastreifen auf der Straße. Löwen finden es trotzdem. Warum trägt es dann dieses Fell?

Weil der Feind, auf den es ankommt, sechs Beine hat: die Bremse. Sie sticht, saugt Blut und bringt Krankheiten mit. Also haben Forscher Pferden gestreifte Decken übergezogen und gezählt. Auf dem nackten Kopf landeten die Bremsen wie immer, auf den Streifen fast keine. Denn kurz vor der Landung verschwimmt das Muster, und die Bremse vergisst zu bremsen.

Sie prallt ab und sticht jemand anderen. Das Zebra versteckt sich also doch, nur nicht vor dem Löwen, sondern vor der Bremse. Willst du im Sommer auf die Weide, zieh etwas Gestreiftes an.`

/** What most pictures have in common. */
const picture = {
  facing: 'profile',
  pace: 'brisk',
  position: 'the acacia tree',
}
/**
 * Fixes the defaults once, so that a shot below states only what differs. Later layers win: first
 * the plain shot, then the entities found in `stage`, then `picture`, then the shot's own fields,
 * and last the words of `seen`. So a shot without `pace` is brisk, one with `pace: 'steady'` is
 * steady, and a third word in `seen` replaces the profile. The default position is an anchor of
 * the savanna, so a shot set in the paddock has to give its own, and an empty string takes the
 * default away.
 */
const scene = scenesOf(picture)

/**
 * Words in `seen` are read by place: framing, viewpoint, facing, angle. The first shot's 'wide'
 * and 'master' leave facing at 'profile' and angle at 'eye', while the lion's four words set all
 * of them. To change only the angle, the three words before it still have to be written. The lion
 * has no `stage` from which its id could be taken, so it names itself in `entity_ids`; the zebra's
 * two shots get theirs from `stage`. Only the first shot sets `travel`; the others keep null.
 */
const hiding = scene('low warm sun from the left', [
  {
    seen: ['wide', 'master'],
    action: 'a single zebra in an endless yellow plain, impossible to miss',
    subject_action: 'The zebra crosses the yellow grass from left to right, its stripes flashing in the sun',
    proves: 'the only black and white thing in a yellow plain',
    camera: 'crane down into',
    secondary_motion: 'dust drifts behind its hooves',
    pace: 'steady',
    stage: [{ id: 'zebra', side: 'left', faces: 'right', depth: 'mid' }],
    travel: 'across',
    ends_with: 'the zebra stands small and clear in the grass',
    expression: 'calm, ears forward',
    sfx: 'hooves on dry ground',
  },
  {
    entity_ids: ['lion'],
    seen: ['close', 'right', 'three_quarter', 'low'],
    action: 'a lion in the grass has seen something',
    subject_action: 'The lion lifts its heavy head out of the grass and locks its eyes on something ahead',
    proves: "the lion's eyes snap to one point",
    camera: 'push in',
    secondary_motion: 'grass bends in front of its mane',
    position: '',
    ends_with: 'two yellow eyes over the grass',
    expression: 'awake, hungry, unblinking',
    sfx: 'a low growl',
  },
  {
    seen: ['full', 'left'],
    action: 'the whole striped coat, seen from the side',
    subject_action: 'The zebra spins round and swings its striped flank into the light',
    proves: 'every stripe stands out against the grass',
    camera: 'arc around',
    secondary_motion: 'its tail flicks',
    pace: 'steady',
    stage: [{ id: 'zebra', side: 'left', faces: 'left', depth: 'near' }],
    ends_with: 'the striped flank fills the middle of the frame',
    expression: 'alert, ears turning',
  },
])

/**
 * Shots are numbered from 1 again in each scene, so the blanket goes on at sentence 3 here,
 * although that is the sixth sentence of the narration. All five shots set `position`, either to
 * the paddock's trough or to nothing, because the default belongs to the savanna. Where
 * `entity_ids` stands beside `stage`, it replaces the ids taken from there: the third shot places
 * the researcher and the horse but also shows the blanket, which has no place of its own. The
 * blanket stays listed in the fourth shot, after `changes` has put it on the horse in the third.
 */
const test = scene('hard noon sun from above', [
  {
    seen: ['full', 'master'],
    action: 'a brown horse in a hot paddock, plagued by flies',
    subject_action: 'The horse whips its tail round and strikes a horsefly off its flank',
    proves: 'one small insect makes a big horse jump',
    camera: 'pull back to reveal',
    secondary_motion: 'dust hangs in the light',
    stage: [
      { id: 'horse', side: 'centre', faces: 'left', depth: 'mid' },
      { id: 'horsefly', side: 'right', faces: 'left', depth: 'mid' },
    ],
    position: 'the water trough',
    target: 'horsefly',
    ends_with: 'the horse stamps and stands still again',
    expression: 'annoyed, ears back',
    sfx: 'a tail slaps against skin',
  },
  {
    entity_ids: ['horsefly'],
    seen: ['detail', 'right', 'profile', 'low'],
    action: 'the horsefly on short brown hair, larger than life',
    subject_action: 'The horsefly drives its sharp mouth into the brown skin and a drop of blood wells up',
    proves: 'a red drop appears under its head',
    camera: 'drift in towards',
    secondary_motion: 'its belly swells',
    pace: 'steady',
    position: '',
    ends_with: 'a red drop on brown hair',
    sfx: 'a deep buzz stops',
  },
  {
    entity_ids: ['researcher', 'horse', 'blanket'],
    seen: ['full', 'left'],
    action: 'a researcher dresses the brown horse in stripes',
    subject_action:
      'The researcher throws the striped blanket over the back of the horse and it falls down both sides',
    proves: 'a brown horse is suddenly half striped',
    camera: 'circle around',
    secondary_motion: 'the horse turns an ear to her',
    stage: [
      { id: 'researcher', side: 'left', faces: 'right', depth: 'near' },
      { id: 'horse', side: 'centre', faces: 'left', depth: 'mid' },
    ],
    position: 'the water trough',
    target: 'horse',
    changes: ['the horse wears the striped blanket'],
    ends_with: 'the horse stands in its striped blanket',
    expression: 'pleased, concentrated',
    sfx: 'cloth flaps over a back',
  },
  {
    entity_ids: ['horse', 'horsefly', 'blanket'],
    seen: ['medium', 'right'],
    action: 'flies on the bare head of the horse, none on the stripes',
    subject_action:
      'Horseflies land one after another on the bare forehead while the stripes behind it stay empty',
    proves: 'flies on the head, none on the blanket',
    camera: 'slide sideways',
    secondary_motion: 'the horse blinks',
    pace: 'steady',
    stage: [{ id: 'horse', side: 'centre', faces: 'right', depth: 'near' }],
    position: 'the water trough',
    target: 'horse',
    changes: ['three horseflies sit on the forehead of the horse'],
    ends_with: 'three flies on the white blaze',
    expression: 'resigned',
    sfx: 'buzzing, then small taps',
  },
  {
    entity_ids: ['blanket'],
    seen: ['close', 'pov', 'front', 'dutch'],
    action: 'the stripes as a fly sees them, rushing closer',
    subject_action: 'Black and white bars rush at us, spread apart and melt into grey',
    proves: 'the clear pattern dissolves just before the impact',
    camera: 'fly through',
    secondary_motion: 'the edges of the frame shake',
    pace: 'fast',
    position: '',
    ends_with: 'a grey blur fills the frame',
    sfx: 'a buzz that gets higher and breaks off',
  },
])

/**
 * Returns to the savanna with a later light than in `hiding`, so the light is given for each scene
 * and not taken from the environment. The first two shots keep the acacia tree as their position;
 * the last one moves to the termite mound, another anchor of the same place. The first takes both
 * zebra and horsefly from `stage`, in that order, and names the zebra as its target. The striped
 * shirt has to stand in `changes`, since the outline dresses the researcher in a green one.
 */
const fooled = scene('deep gold evening sun from the left, long shadows', [
  {
    seen: ['wide', 'master'],
    action: 'the zebra in the evening plain, a cloud of flies round its side',
    subject_action: 'The zebra shakes its striped flank and the cloud of flies bounces off into the grass',
    proves: 'the flies cannot hold on to the stripes',
    camera: 'track alongside',
    secondary_motion: 'grass moves in the wind',
    stage: [
      { id: 'zebra', side: 'left', faces: 'right', depth: 'mid' },
      { id: 'horsefly', side: 'centre', faces: 'left', depth: 'near' },
    ],
    target: 'zebra',
    ends_with: 'the zebra stands alone, the flies are gone',
    expression: 'untroubled',
    sfx: 'a tiny thud and an angry buzz',
  },
  {
    seen: ['medium', 'right', 'three_quarter', 'low'],
    action: 'the zebra eats in peace, not a fly on it',
    subject_action: 'The zebra tears a bundle of grass out of the ground and chews with its eyes half closed',
    proves: 'no fly sits anywhere on its coat',
    camera: 'move in close',
    secondary_motion: 'dust glows behind its mane',
    pace: 'slow',
    stage: [{ id: 'zebra', side: 'left', faces: 'right', depth: 'near' }],
    ends_with: 'the zebra chews, grass hangs from its mouth',
    expression: 'content, sleepy',
    sfx: 'grass rips',
  },
  {
    seen: ['full', 'left', 'front'],
    action: 'the researcher in the plain has learnt her lesson',
    subject_action:
      'The researcher pulls a black and white striped shirt down over her head and spreads her arms',
    proves: 'she now wears the coat of a zebra',
    camera: 'crane up to reveal',
    secondary_motion: 'her hair stands on end',
    stage: [{ id: 'researcher', side: 'right', faces: 'camera', depth: 'mid' }],
    position: 'the termite mound',
    changes: ['the researcher wears a striped shirt'],
    ends_with: 'she stands in stripes, arms wide',
    expression: 'grinning',
    sfx: 'cloth rustles',
  },
])

/** An explainer of a minute in German. */
export const ZEBRA: ScriptSample = {
  brief: {
    prompt: 'Warum haben Zebras Streifen?',
    videoTypeId: 'explain',
    language: 'de',
    targetSeconds: 60,
    ratioId: '16:9',
  },
  answers: answersOf(outline, spoken(narration), [hiding, test, fooled]),
}
