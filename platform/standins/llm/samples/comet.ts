/*
 * Tells a one-minute story through a narrator instead of characters who talk, and packs it as the
 * ready answers of a model. The outline fixes people, things and rooms, the narration carries the
 * plot in three paragraphs, and three picture lists show those paragraphs sentence by sentence.
 * COMET joins them through answersOf, with spoken(narration) in the place where a script with
 * dialogue passes its own list of answers. Text and pictures are matched by their order and not by
 * an id, so a change to one has to be followed in the other.
 */
import type { ScriptSample } from './types'
import { answersOf, character, environment, object, planned, scenesOf, spoken } from './written'

/**
 * Ids such as 'nell' and 'switch' come back in stage, entity_ids and target, and names of anchors
 * come back word for word in position, so 'the iron railing' has to be spelled the same in both.
 * Scenes two and three share lamp_room at different hours, which is why light is given anew with
 * each scene. A coat is a must for Aled and a never for Nell, which helps to tell the two apart.
 * Neither has voice fields, since the narrator does the talking. Of the spine, want, price and
 * change are assigned to scenes; obstacle isn't.
 */
const outline = {
  title: 'Right Above Your Light',
  logline: 'A girl in a lighthouse could see the comet of her life, if only she put out the lamp.',
  style_bible: {
    look: 'painterly live action, soft grain, small warm lights in a large blue dark',
    palette: ['deep blue', 'brass', 'cream', 'rust red'],
    camera: 'gentle and close to the child, wide when the sea is in it',
    grade: 'cool shadows, warm lamp light',
    negative: 'modern devices, text, lens flares',
  },
  spine: {
    want: 'Nell wants to see the comet that passes over her island tonight for the only time in her life',
    obstacle: 'The lamp of the lighthouse is so bright that it wipes every star out of the sky',
    price: 'To see the comet she would have to put out the lamp that her father steers home by',
    change: 'On the window that only ever showed the lamp there is now a comet, drawn by her father',
  },
  entities: [
    character('nell', 'Nell', {
      descriptor: 'girl of ten, thin, freckled, straight dark hair cut at the chin, one front tooth missing',
      wardrobe:
        'oversized mustard yellow wool jumper, white nightshirt underneath, dark blue knitted tights, grey felt slippers',
      gear: '',
      must: ['the mustard yellow jumper'],
      never: ['a coat'],
    }),
    character('aled', 'Aled', {
      descriptor: 'fisherman of forty, broad, black beard with salt in it, tired kind eyes',
      wardrobe:
        'long rust red oilskin coat, thick cream wool jumper, black trousers, green rubber boots, wet everywhere',
      gear: '',
      must: ['the rust red coat'],
      never: [],
    }),
    object('switch', 'Switch', {
      descriptor: 'one heavy brass lever on a black plate, as long as a hand',
      position: { side: 'right', depth: 'middle' },
    }),
    object('boat', 'Boat', {
      descriptor: 'one small white fishing boat with a single red light on its mast',
    }),
    environment('gallery', 'Gallery', {
      descriptor: 'narrow iron balcony round the top of a white lighthouse at night, the sea far below',
      anchors: [
        { name: 'the iron railing', side: 'centre', depth: 'back' },
        { name: 'the small door', side: 'left', depth: 'middle' },
        { name: 'the great lamp behind glass', side: 'right', depth: 'middle' },
      ],
      lighting: 'blinding white beam turning overhead, everything else dark blue',
      ambience: 'wind, surf far below',
    }),
    environment('lamp_room', 'Lamp Room', {
      descriptor: 'round room of glass and brass at the top of the lighthouse, wooden floor, spiral stairs',
      anchors: [
        { name: 'the spiral stairs', side: 'right', depth: 'front' },
        { name: 'the seaward window', side: 'centre', depth: 'back' },
        { name: 'the brass lens', side: 'centre', depth: 'middle' },
      ],
      lighting: 'warm turning light from the brass lens',
      ambience: 'clockwork ticking, wind on glass',
    }),
  ],
  scene_outline: [
    planned('Too Much Light', 'gallery', 'want', {
      beat: 'Nell climbs onto the balcony to see the comet, and the beam wipes out the sky.',
      outcome: 'Nell knows that she will only see the comet in the dark.',
    }),
    planned('The Switch', 'lamp_room', 'price', {
      beat: 'Nell takes hold of the switch while her father is still out on the black water.',
      outcome: 'The lamp stays on, and Nell has missed the comet.',
    }),
    planned('On the Glass', 'lamp_room', 'change', {
      beat: 'Her father comes home at dawn and draws the comet on the misted window.',
      outcome: 'Nell has her comet, and knows who saw it by her light.',
    }),
  ],
  music: { present: true, mood: 'small piano, one cello, room to breathe', intensity: 'low' },
}

/**
 * Blank lines cut the text into three paragraphs, one for each scene, and within them a sentence
 * goes with a shot: 3, 5 and 4 sentences here, 3, 5 and 4 shots in tooMuchLight, theSwitch and
 * onTheGlass. In the second paragraph the third sentence, about the father on the black water,
 * meets the shot of the boat. Splitting or joining sentences therefore shifts the words against
 * the pictures. The text starts at the left margin because a template literal keeps its spaces,
 * and indentation would end up in the narration.
 */
const narration = `The comet comes once in seventy-six years, and Nell has been waiting since she could count. Tonight it stands right over the island. But Nell lives in a lighthouse, and from up here there is only one light.

The switch is cold, and exactly as high as her shoulder. One push, and the whole sky would open. Out on the black water, though, her father is hauling in his nets, and this lamp is all he steers by. So Nell holds on until her fingers hurt. Then she lets go, and the comet passes over a girl who is watching the sea.

At dawn a wet coat comes up the stairs and doesn't say good morning. Her father breathes on the window, and with one finger he draws it: the head, the tail, all of it. He saw it right above her lamp. And through the lines on the glass, the sun comes up.`

/**
 * Pace is the one value shared here; the shots bring their own seen and secondary_motion. A shot
 * with another pace says so: the first is 'brisk', five later ones are 'slow', and the other six
 * leave it to this line. It must run before the three lists below, which call it while the module
 * loads.
 */
const scene = scenesOf({ pace: 'steady' })

/**
 * The light is that of the gallery in the outline, word for word. No shot here has entity_ids, so
 * stage alone tells that Nell is in it, on the left in all three. The order in seen is framing,
 * viewpoint, facing and then height: ['full', 'right', 'back', 'low'] shows all of her from the
 * right, from behind and from below. The open door stands under changes as a state that lasts,
 * while ends_with describes the last moment of a shot.
 */
const tooMuchLight = scene('blinding white beam turning overhead, everything else dark blue', [
  {
    seen: ['wide', 'master', 'back'],
    action: 'a small girl on the balcony of a huge lighthouse at night',
    subject_action: 'Nell bursts through the small door and grips the iron railing with both hands',
    proves: 'she runs out in slippers, too eager for shoes',
    camera: 'crane down into',
    secondary_motion: 'her hair blows sideways',
    pace: 'brisk',
    stage: [{ id: 'nell', side: 'left', faces: 'away', depth: 'mid' }],
    position: 'the iron railing',
    changes: ['the small door stands open'],
    ends_with: 'Nell leans over the railing, face to the sky',
    expression: 'breathless, full of hope',
    sfx: 'an iron door bangs open',
  },
  {
    seen: ['medium', 'left', 'three_quarter', 'low'],
    action: 'Nell searches the sky above her',
    subject_action: 'Nell throws her head back and stretches one arm up at the sky',
    proves: 'she points at something she knows is there',
    camera: 'push in',
    secondary_motion: 'the sleeve of her jumper flutters',
    stage: [{ id: 'nell', side: 'left', faces: 'right', depth: 'near' }],
    position: 'the iron railing',
    ends_with: 'her finger points into the glare',
    expression: 'wide eyes, holding her breath',
  },
  {
    seen: ['full', 'right', 'back', 'low'],
    action: 'the white beam drowns everything above the girl',
    subject_action: 'The white beam sweeps over Nell and swallows every star behind it',
    proves: 'stars are there, and then they are not',
    camera: 'pan across',
    secondary_motion: 'moths whirl in the light',
    stage: [{ id: 'nell', side: 'left', faces: 'away', depth: 'mid' }],
    position: 'the iron railing',
    ends_with: 'Nell stands black against white glare',
    expression: 'shoulders drop',
    sfx: 'the lamp hums as it passes',
  },
])

/**
 * The lever ties the shots to their order: grabbed in the first, half way down in the second,
 * still held in the fourth, let go in the fifth, so the lamp stays on as the outline plans. The
 * shots of the switch and the boat have no stage, so entity_ids must name what is seen; the fourth
 * needs them too, because its stage lists Nell without the switch. The child's fingers stand under
 * others, with a sleeve in the yellow of Nell's jumper, as that shot doesn't list her.
 */
const theSwitch = scene('warm turning light from the brass lens, black night behind the glass', [
  {
    seen: ['wide', 'master', 'profile'],
    action: 'Nell alone with the great lamp, one hand on the lever',
    subject_action: 'Nell reaches up beside the brass lens and grabs the switch',
    proves: 'the lever is level with her shoulder',
    camera: 'pull back to reveal',
    secondary_motion: 'light and shadow turn through the room',
    stage: [
      { id: 'nell', side: 'left', faces: 'right', depth: 'mid' },
      { id: 'switch', side: 'right', faces: 'left', depth: 'mid' },
    ],
    position: 'the brass lens',
    target: 'switch',
    ends_with: 'her hand closed round the lever',
    expression: 'lips pressed together',
    sfx: 'clockwork ticks',
  },
  {
    entity_ids: ['switch'],
    seen: ['detail', 'right', 'front', 'high'],
    others: 'the small fingers of a child in a yellow sleeve',
    action: 'small fingers on heavy brass',
    subject_action: 'Small fingers push the brass lever down until it bends against its spring',
    proves: 'a finger width more and it is dark',
    camera: 'move in close',
    secondary_motion: 'the lever trembles',
    pace: 'slow',
    ends_with: 'the lever stands half way down',
    sfx: 'a spring creaks',
  },
  {
    entity_ids: ['boat'],
    seen: ['full', 'pov', 'profile'],
    action: 'far below, through the window, one small boat in a black sea',
    subject_action: 'A small white boat climbs a black wave and turns into the beam of the lighthouse',
    proves: 'the boat follows the light',
    camera: 'point-of-view forward',
    secondary_motion: 'rain runs down the glass',
    position: 'the seaward window',
    ends_with: 'the red mast light hangs in the beam',
    sfx: 'a far engine, surf',
  },
  {
    entity_ids: ['nell', 'switch'],
    seen: ['close', 'left', 'three_quarter'],
    action: 'her face beside the lever, fighting with herself',
    subject_action: 'Nell presses her forehead against the cold brass plate and squeezes her eyes shut',
    proves: 'her knuckles are white on the lever',
    camera: 'circle around',
    secondary_motion: 'the light passes over her cheek',
    pace: 'slow',
    stage: [{ id: 'nell', side: 'left', faces: 'right', depth: 'near' }],
    position: 'the brass lens',
    target: 'switch',
    ends_with: 'a tear hangs on her chin',
    expression: 'torn, close to tears',
  },
  {
    seen: ['full', 'right', 'back', 'low'],
    action: 'Nell looks for a boat, not for a comet',
    subject_action: 'Nell lets go of the lever, runs to the dark window and lays both palms on it',
    proves: 'her back is turned to the sky above',
    camera: 'rise over',
    secondary_motion: 'her breath clouds the glass',
    pace: 'slow',
    stage: [{ id: 'nell', side: 'left', faces: 'away', depth: 'far' }],
    position: 'the seaward window',
    changes: ['the seaward window is misted over'],
    ends_with: 'a child at a window full of sea',
    expression: 'quiet, decided',
    sfx: 'the lever snaps back',
  },
])

/**
 * The room of theSwitch again, but daylight takes over from the lamp, so the lighting text of
 * lamp_room wouldn't fit. Nell is on the left and Aled on the right wherever they are staged, even
 * with their backs to us in the last shot. Order matters: the window misted over in the scene
 * before is what he draws on, the drawing is recorded under changes, and the last shot needs it on
 * the glass. In the first shot target holds an entity id, while position holds the name of an
 * anchor.
 */
const onTheGlass = scene('first daylight through the glass all round, grey and then gold from the sea', [
  {
    seen: ['wide', 'master', 'three_quarter'],
    action: 'grey morning in the lamp room, the father is back',
    subject_action: 'Aled climbs out of the stairwell and water pours off his red coat',
    proves: 'he is home, and soaked to the skin',
    camera: 'track alongside',
    secondary_motion: 'the lamp turns pale in the daylight',
    stage: [
      { id: 'aled', side: 'right', faces: 'left', depth: 'near' },
      { id: 'nell', side: 'left', faces: 'right', depth: 'far' },
    ],
    position: 'the spiral stairs',
    target: 'nell',
    changes: ['a trail of water on the floor'],
    ends_with: 'father and daughter look at each other across the room',
    expression: 'exhausted, a smile he hides',
    sfx: 'heavy wet boots on iron',
  },
  {
    seen: ['medium', 'over_shoulder', 'profile'],
    action: 'a big hand on misted glass',
    subject_action: 'Aled draws a long shining tail across the misted window with one finger',
    proves: 'a comet appears line by line',
    camera: 'dolly in',
    secondary_motion: 'drops run out of the lines',
    pace: 'slow',
    stage: [{ id: 'aled', side: 'right', faces: 'away', depth: 'mid' }],
    changes: ['a comet is drawn on the window'],
    ends_with: 'the finished comet on the glass',
    expression: 'careful, like a boy',
    sfx: 'a finger squeaks on glass',
  },
  {
    seen: ['close', 'left', 'three_quarter', 'low'],
    action: 'Nell understands whose light it was',
    subject_action: 'Nell spins round to the lamp and her whole face opens',
    proves: 'she looks at the lamp, not at the window',
    camera: 'quarter-circle around',
    secondary_motion: 'the beam crosses her eyes',
    stage: [{ id: 'nell', side: 'left', faces: 'right', depth: 'near' }],
    ends_with: 'a gap-toothed grin',
    expression: 'slow, enormous joy',
  },
  {
    seen: ['full', 'right', 'back'],
    action: 'two backs in front of a drawn comet and a rising sun',
    subject_action: 'The sun breaks over the sea and shoots gold through the lines of the drawing',
    proves: 'the drawn comet starts to burn',
    camera: 'pull back to reveal',
    secondary_motion: 'the last mist runs down the pane',
    pace: 'slow',
    stage: [
      { id: 'nell', side: 'left', faces: 'away', depth: 'mid' },
      { id: 'aled', side: 'right', faces: 'away', depth: 'mid' },
    ],
    ends_with: 'a comet of gold on the window, two people before it',
    expression: 'leaning on each other',
    sfx: 'gulls wake up',
  },
])

/** A story of a minute in English. */
export const COMET: ScriptSample = {
  brief: {
    prompt: 'A girl who lives in a lighthouse wants to see a comet',
    videoTypeId: 'story',
    language: 'en',
    targetSeconds: 60,
    ratioId: '16:9',
  },
  answers: answersOf(outline, spoken(narration), [tooMuchLight, theSwitch, onTheGlass]),
}
