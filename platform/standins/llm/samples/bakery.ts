/*
 * Holds one finished script, from plot to shots, as the ready answers of a model that knows just
 * this story. The outline sets the ids that the rest refers to, the screenplay spells out spoken
 * and silent beats, and three picture lists show those beats in the same order. The constants are
 * built from top to bottom while the module loads, so a helper has to stand above its first use.
 * BAKERY hands the parts to answersOf, and sampleAnswer later picks an answer by text found in the
 * question.
 */
import type { ScriptSample } from './types'
import { answersOf, character, environment, object, planned, scenesOf } from './written'

/**
 * Story text is German, like the brief, while looks, descriptors and lighting are English. The
 * first argument of character, object and environment is an id that comes back in in_frame,
 * entity_ids, stage and environment_id, so renaming 'dough' here means renaming it there too. The
 * third argument of planned is a key of spine: conflict, turn and hook have a scene, prologue and
 * planted don't. The two planted keys have to be mentioned early, or the third one at the end
 * surprises nobody.
 */
const outline = {
  title: 'Der dritte Schlüssel',
  logline: 'Zwei Schwestern, eine Backstube, zwei Stunden bis zum Verkauf.',
  style_bible: {
    look: 'intimate night drama, oven light, flour in the air',
    palette: ['ember orange', 'flour white', 'night blue'],
    camera: 'close to faces, patient',
    grade: 'warm fire against cold windows',
    negative: 'modern shop signs, text',
  },
  spine: {
    prologue: 'Drei Wochen nach dem Tod des Vaters steht die alte Bäckerei still. Um sechs kommt der Käufer.',
    conflict:
      'Toni will die Bäckerei verkaufen, Vera will weiterbacken, und in zwei Stunden ist es entschieden',
    turn: 'Vera wirft den einzigen Kaufvertrag in den Ofen',
    planted: 'Zur Bäckerei gibt es noch zwei Schlüssel, einen für jede Schwester',
    hook: 'Im Schloss dreht sich der dritte Schlüssel, und den hatte nur der Vater',
    cast: [
      { name: 'Vera', wants: 'Vera will noch ein letztes Mal Vaters Brot backen' },
      { name: 'Toni', wants: 'Toni will die Bäckerei heute früh verkaufen' },
    ],
  },
  entities: [
    character('vera', 'Vera', {
      descriptor: 'baker of about fifty, broad and strong, long grey plait, a scar on her chin',
      wardrobe: 'white cotton shirt with rolled sleeves, loose linen trousers, old wooden clogs',
      gear: 'a blue apron',
      must: ['the blue apron'],
      voice: 'female',
      voice_age: 'adult',
      voice_quality: 'low, calm',
    }),
    character('toni', 'Toni', {
      descriptor: 'thin woman in her thirties, short blond hair, round glasses, tired eyes',
      wardrobe: 'long camel coat, burgundy silk scarf, navy suit, polished leather ankle boots',
      gear: '',
      must: ['the camel coat'],
      voice: 'female',
      voice_age: 'adult',
      voice_quality: 'clear, fast',
    }),
    object('dough', 'Sauerteig', {
      descriptor: 'grey bubbling dough in one old preserving jar with a yellowed label',
    }),
    object('contract', 'Kaufvertrag', {
      descriptor: 'three white sheets, stapled, one blue stamp',
    }),
    object('key', 'Schlüssel', {
      descriptor: 'one long iron key with a red thread through its eye',
    }),
    environment('bakery', 'Backstube', {
      descriptor: 'low old bakery before dawn, floured wooden table, black iron oven with a fire in it',
      anchors: [
        { name: 'the iron oven', side: 'left', depth: 'back' },
        { name: 'the wooden table', side: 'centre', depth: 'middle' },
        { name: 'the shop door', side: 'right', depth: 'back' },
      ],
      lighting: 'orange fire from the left, blue night through the shop door',
      ambience: 'fire crackles, a clock ticks',
    }),
  ],
  scene_outline: [
    planned('Vier Uhr früh', 'bakery', 'conflict', {
      beat: 'Vera knetet Teig, und Toni legt ihr den Kaufvertrag ins Mehl.',
      outcome: 'Beide wissen, dass nur eine bekommt, was sie will.',
    }),
    planned('Feuer', 'bakery', 'turn', {
      beat: 'Vera wirft den Vertrag in den Ofen.',
      outcome: 'Es gibt nichts mehr zu unterschreiben.',
    }),
    planned('Wer da kommt', 'bakery', 'hook', {
      beat: 'Im Rauch hören die Schwestern, wie jemand aufschließt.',
      outcome: 'Jemand hat den Schlüssel des toten Vaters.',
    }),
  ],
  music: { present: true, mood: 'one low string, almost nothing', intensity: 'low' },
}

/**
 * A beat without speech states its own length; the six of them add up to 23 of the 60 seconds in
 * the brief. To give covers without a noise, an empty sfx has to be passed in between: 4, '' and
 * 'conflict' yield sound 'silence' and covers 'conflict'. A missing covers becomes null because
 * JSON.stringify drops undefined keys, and the field would be gone from the answer.
 */
const silent = (action: string, in_frame: string[], seconds: number, sfx = '', covers?: string) => ({
  seconds,
  action,
  in_frame,
  sound: sfx ? 'sfx' : 'silence',
  line: null,
  sfx,
  covers: covers ?? null,
})

/** What a sister says, how, and what she does meanwhile; others can be seen with her. */
const sister =
  (id: string, speaker: string) =>
  (tone: string, text: string, action: string, ...others: string[]) => ({
    seconds: 0,
    action,
    in_frame: [id, ...others],
    sound: 'speech',
    line: { speaker, text, tone: '', delivery: [tone] },
    sfx: '',
    covers: null,
  })
/**
 * The id goes into in_frame and must be one from the outline; the capitalised name becomes
 * line.speaker. The tone given later lands in delivery as a list of one, while line.tone stays
 * empty, and seconds stays 0. A fourth argument adds to the picture: with 'dough', in_frame is
 * ['vera', 'dough'].
 */
const vera = sister('vera', 'Vera')
/**
 * Made by the same factory as vera, so that the beats of both sisters have one shape and differ in
 * id and speaker.
 */
const toni = sister('toni', 'Toni')

/**
 * Five, five and four beats, in step with the shots of fourOClock, fire and whoComes: the second
 * beat of 'Feuer' shows vera and dough, and so does the second shot of fire. A beat added or moved
 * here needs the same change there, or words and pictures drift apart. Through covers, one silent
 * beat in each scene carries the spine point that the outline planned for it.
 */
const screenplay = {
  scenes: [
    {
      title: 'Vier Uhr früh',
      environment_id: 'bakery',
      goal: 'Der Verkauf liegt auf dem Tisch.',
      beats: [
        silent('Vera schlägt den Teig auf den Tisch', ['vera', 'toni', 'dough'], 5, 'Teig klatscht auf Holz'),
        toni(
          'tired',
          'Vera, es ist vier Uhr früh. Für wen backst du eigentlich?',
          'Toni zieht die Handschuhe aus',
        ),
        vera('tender', 'Für uns, Toni. Noch ein letztes Mal Vaters Brot.', 'Vera streut Mehl über den Teig'),
        silent('Toni legt den Vertrag mitten ins Mehl', ['toni', 'vera', 'contract'], 4, '', 'conflict'),
        toni(
          'firm',
          'Um sechs kommt der Käufer. Er will beide Schlüssel, deinen und meinen. Und dann will ich schlafen.',
          'Toni stützt sich auf den Tisch',
        ),
      ],
    },
    {
      title: 'Feuer',
      environment_id: 'bakery',
      goal: 'Der Vertrag ist weg.',
      beats: [
        silent('Vera reißt die Klappe des Ofens auf', ['vera', 'toni'], 3, 'eine Eisenklappe quietscht'),
        vera(
          'bitter',
          'Dieser Teig ist älter als wir beide. Und den willst du mitverkaufen?',
          'Vera hält das Glas ins Licht',
          'dough',
        ),
        toni('sarcastic', 'Ein Teig unterschreibt aber nichts.', 'Toni tippt auf den Stempel', 'contract'),
        silent(
          'Vera wirft den Vertrag ins Feuer',
          ['vera', 'toni', 'contract'],
          4,
          'Papier fängt Feuer',
          'turn',
        ),
        toni('shouts', 'Vera! Das war der einzige!', 'Toni greift in den Rauch'),
      ],
    },
    {
      title: 'Wer da kommt',
      environment_id: 'bakery',
      goal: 'Jemand ist an der Tür.',
      beats: [
        silent('Rauch quillt zwischen die Schwestern', ['vera', 'toni'], 3),
        vera('whispers', 'Still. Hörst du das?', 'Vera hebt eine Hand'),
        silent('Ein Schlüssel dreht sich im Schloss', ['key'], 4, 'ein Schloss schnappt zweimal', 'hook'),
        toni('afraid', 'Den dritten Schlüssel hatte nur Vater.', 'Toni weicht zum Tisch zurück'),
      ],
    },
  ],
}

/**
 * The sisters look at each other and keep their sides in the shots that use this, so a cut doesn't
 * swap them. Depth is 'mid' here, while the anchors in the outline say 'middle'; the two sets of
 * words shouldn't be mixed.
 */
const both = [
  { id: 'vera', side: 'left', faces: 'right', depth: 'mid' },
  { id: 'toni', side: 'right', faces: 'left', depth: 'mid' },
]
/**
 * Shared by the three scenes, so that a shot writes down what differs. No shot below sets pace or
 * secondary_motion; facing is replaced, for example by 'profile' in twoShot and by 'front' for the
 * key.
 */
const picture = {
  pace: 'steady',
  facing: 'three_quarter',
  secondary_motion: 'firelight flickers',
}
/**
 * The result is called with the light of a scene and its list of shots. It has to be set before
 * fourOClock, as a const can't be read before its line has run.
 */
const scene = scenesOf(picture)
/**
 * Spread first into a shot, so that keys written after it win: the fourth shot of fourOClock turns
 * 'wide' into 'full' and keeps the rest. The spread is shallow, so the five shots that use it
 * start from the same stage array, and changing that array in place would reach them all. It
 * brings no entity_ids; the first shot of fire names its people through stage alone.
 */
const twoShot = { framing: 'wide', viewpoint: 'master', stage: both, facing: 'profile' }

/**
 * The light repeats the lighting of the bakery in the outline word for word. entity_ids follow
 * in_frame of the beats in their order. Values in seen go by position, framing first and viewpoint
 * second, so ['medium', 'over_shoulder'] says nothing about facing.
 */
const fourOClock = scene('orange fire from the left, blue night through the shop door', [
  {
    ...twoShot,
    entity_ids: ['vera', 'toni', 'dough'],
    action: 'a baker at work by firelight, her sister in a coat at the door',
    subject_action: 'Vera slams a heavy lump of dough onto the table and flour bursts into the air',
    proves: 'one works, the other only stands there',
    camera: 'crane down into',
    ends_with: 'flour hangs between the sisters',
    expression: 'grim and concentrated',
  },
  {
    entity_ids: ['toni'],
    seen: ['medium', 'over_shoulder'],
    action: 'Toni, too well dressed for this room',
    subject_action: 'Toni pulls the gloves off her fingers and throws them on the table',
    proves: 'she has come to get this over with',
    camera: 'push in',
    ends_with: 'two gloves in the flour',
    expression: 'tired, impatient',
  },
  {
    entity_ids: ['vera'],
    seen: ['close', 'opposite'],
    action: 'Vera does not look up from her work',
    subject_action: 'Vera scatters flour in one wide swing over the dough',
    proves: 'she bakes on as if nothing was said',
    camera: 'arc around',
    ends_with: 'flour settles on her arms',
    expression: 'soft, far away',
  },
  {
    ...twoShot,
    entity_ids: ['toni', 'vera', 'contract'],
    framing: 'full',
    action: 'a white contract in white flour',
    subject_action: 'Toni pushes the contract across the table, right through the flour',
    proves: 'the paper ploughs a track to her sister',
    camera: 'slide sideways',
    ends_with: 'the contract lies against the dough',
    expression: 'both hold their breath',
  },
  {
    entity_ids: ['toni'],
    seen: ['medium', 'left'],
    action: 'Toni over the table, close to giving up',
    subject_action: 'Toni leans both fists on the table and drops her head',
    proves: 'her arms shake with tiredness',
    camera: 'drift in towards',
    ends_with: 'her blond hair hangs over the paper',
    expression: 'hard, then exhausted',
  },
])

/**
 * The contract has to be seen before it burns: the third shot rests on its stamp, the fourth burns
 * it and records that under changes, and no later shot lists it. The second shot spells out
 * 'three_quarter', although picture has the same value, because 'low' stands fourth in seen and
 * the place before it can't be skipped.
 */
const fire = scene('orange fire from the left, blue night through the shop door', [
  {
    ...twoShot,
    action: 'the oven opens and the whole room turns orange',
    subject_action: 'Vera tears the oven door open and firelight shoots across the room',
    proves: 'both faces are suddenly bright orange',
    camera: 'pull back to reveal',
    ends_with: 'the open oven glows between them',
    expression: 'decided, the other wary',
  },
  {
    entity_ids: ['vera', 'dough'],
    seen: ['medium', 'over_shoulder', 'three_quarter', 'low'],
    action: 'an old jar in front of the fire',
    subject_action: 'Vera lifts the old jar up against the fire',
    proves: 'the yellow label carries a very old date',
    camera: 'tilt up',
    ends_with: 'the label glows in the light',
    expression: 'proud, hurt',
  },
  {
    entity_ids: ['toni', 'contract'],
    seen: ['close', 'opposite'],
    action: 'Toni and her three sheets of paper',
    subject_action: 'Toni strikes the blue stamp with two fingers',
    proves: 'for her only the stamp counts',
    camera: 'move in close',
    ends_with: 'her fingers rest on the stamp',
    expression: 'a thin, mocking smile',
  },
  {
    ...twoShot,
    entity_ids: ['vera', 'toni', 'contract'],
    seen: ['full', 'left'],
    action: 'white sheets fly into the fire',
    subject_action: 'Vera hurls the contract into the flames and it flares up',
    proves: 'the paper burns within a second',
    camera: 'quarter-circle around',
    changes: ['the contract is burnt'],
    ends_with: 'black flakes rise out of the oven',
    expression: 'calm, the other stunned',
  },
  {
    entity_ids: ['toni'],
    seen: ['medium', 'right'],
    action: 'Toni tries to save what is gone',
    subject_action: 'Toni lunges forward and grabs at burning flakes',
    proves: 'the flakes fall apart in her hand',
    camera: 'follow from behind',
    ends_with: 'her hand is black and empty',
    expression: 'horrified, mouth open',
  },
])

/**
 * The room is the same, but its light now comes through smoke, so it differs from the text in the
 * outline. The key is shown without a person in entity_ids and without an expression, which keeps
 * open who turns it. A picture list doesn't name its scene; its place in the array given to
 * answersOf ties it to 'Wer da kommt'.
 */
const whoComes = scene('orange fire through thick smoke, blue night through the shop door', [
  {
    ...twoShot,
    action: 'smoke has swallowed half of the bakery',
    subject_action: 'Thick smoke pours out of the oven and spreads between the sisters',
    proves: 'they can hardly see each other',
    camera: 'rise over',
    ends_with: 'two shapes in orange smoke',
    expression: 'coughing, eyes narrow',
  },
  {
    entity_ids: ['vera'],
    seen: ['medium', 'over_shoulder'],
    action: 'Vera has heard something',
    subject_action: 'Vera throws up one hand and turns her head to the side',
    proves: 'she stops in the middle of a breath',
    camera: 'dolly in',
    ends_with: 'her raised hand in the smoke',
    expression: 'listening, frozen',
  },
  {
    entity_ids: ['key'],
    seen: ['detail', 'pov', 'front'],
    action: 'the inside of an old lock, a red thread swinging',
    subject_action: 'A long iron key turns over in the lock and its red thread swings',
    proves: 'somebody opens from the outside',
    camera: 'point-of-view forward',
    ends_with: 'the door moves a finger width',
    sfx: 'a bell',
  },
  {
    entity_ids: ['toni'],
    seen: ['medium', 'left'],
    action: 'Toni backs away from the door',
    subject_action: 'Toni bumps against the table and a bowl crashes to the floor',
    proves: 'she does not even turn round to the noise',
    camera: 'lead from the front',
    changes: ['a broken bowl on the floor'],
    ends_with: 'Toni stares past us, the shards at her feet',
    expression: 'white with fear',
  },
])

/** The first episode of a series in German, a minute in which two sisters talk. */
export const BAKERY: ScriptSample = {
  brief: {
    prompt: 'Zwei Schwestern erben eine Bäckerei',
    videoTypeId: 'series',
    language: 'de',
    targetSeconds: 60,
    ratioId: '16:9',
  },
  answers: answersOf(
    outline,
    [
      { when: 'LENGTH: the whole episode plays', answer: screenplay },
      { when: 'THE LINES, in order:', answer: { breaks: [] } },
      { when: '"contradictions"', answer: { contradictions: [] } },
    ],
    [fourOClock, fire, whoComes],
  ),
}
