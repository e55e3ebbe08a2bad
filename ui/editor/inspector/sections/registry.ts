/*
 * Decides which inspector sections appear for a kind of clip in a category and tab. A typed table
 * nested by category, tab and section id is flattened once, when the module loads, into a plain
 * list of entries carrying their own category, tab, search words and clip types. Lookups filter
 * that list together with the sections that features contribute. Table order is display order,
 * since neither flattening nor filtering sorts. A section used in several places shares one entry
 * constant but has a different id in each place.
 */
import {
  type InspectorCategory,
  LOOK_INSPECTOR,
  SHAPE_INSPECTOR,
  type TabOf,
  TEXT_SUBCATEGORIES,
} from '@/common/panels'
import { type ClipType, clipTypesThatAre, MEDIUM_PICTURES } from '@/common/project'
import { contributed, type InspectorSection } from '@/ui/editor/features'
import { AudioToKeyframesSection } from '../animation/AudioToKeyframesSection'
import {
  AnimationTimingSection,
  PictureAnimationSection,
  ShapeAnimationSection,
  TextAnimationSection,
} from '../animation/TextAnimationSection'
import { ClipTypeSection } from '../audio/ClipTypeSection'
import { DuckingSection } from '../audio/DuckingSection'
import { AUDIO_EFFECT_WORDS, AudioEffectsSections } from '../audio/EffectsSections'
import { FadesSection, VolumeSection } from '../audio/VolumeSections'
import { EffectsStackSection } from '../effects/EffectsStackSection'
import { LookSection } from '../looks/LookSection'
import { BezierMasksSection } from '../masks/BezierMasksSection'
import { MaskChoiceSection } from '../masks/MaskChoiceSection'
import { AnchorSection } from '../picture/AnchorSection'
import { BackgroundBlurSection } from '../picture/BackgroundBlurSection'
import { BlendSection } from '../picture/BlendSection'
import { ClipRectSection } from '../picture/ClipRectSection'
import { CropSection } from '../picture/CropSection'
import { FitSection } from '../picture/FitSection'
import { MotionBlurSection } from '../picture/MotionBlurSection'
import { DeflickerSection, DenoiseSection, EnhanceSection, LightingSection } from '../picture/QualitySections'
import { RetouchSection } from '../picture/RetouchSection'
import { SplitSection } from '../picture/SplitSection'
import { ShapeEffectsList } from '../shape/EffectsSection'
import { EmitterSection } from '../shape/EmitterSection'
import { ExpressionsSection } from '../shape/ExpressionsSection'
import { GeometrySection } from '../shape/GeometrySection'
import { GroupsSection } from '../shape/GroupsSection'
import { ModifiersSection } from '../shape/ModifiersSection'
import { OperatorsSection } from '../shape/OperatorsSection'
import { FillSection, StrokeSection } from '../shape/PaintSections'
import { StretchSection } from '../shape/StretchSection'
import { ConstantSpeedSection } from '../speed/ConstantSpeed'
import { SmoothMotionSection } from '../speed/SmoothMotion'
import { SpeedCurveSection } from '../speed/SpeedCurveEditor'
import { SpeedEffectsSection } from '../speed/SpeedEffects'
import { AnimatorsSection } from '../text/AnimatorsSection'
import { TextContentSection } from '../text/ContentSection'
import { FontSection } from '../text/FontSection'
import { TextFrameSection } from '../text/FrameSection'
import {
  BackgroundSection,
  ColorSection,
  FurtherStyleSection,
  GlowSection,
  OutlineSection,
  ShadowSection,
} from '../text/PaintSections'
import { TextPathSection } from '../text/PathSection'
import { ScrollSection, SteadyTimesSection } from '../text/ScrollSection'
import { TextStyleSection } from '../text/StyleGridSection'
import { WordLookSection } from '../text/WordLook'
import { WordRevealSection } from '../text/WordReveal'
import { TransitionSection } from '../transitions/TransitionSection'
import { TransformSection } from './TransformSection'

/** Words, lists and curves of a clip's own: with several clips chosen they stay what they are. */
const OF_ONE = new Set(
  'audioToKeyframes masks transition text wordLook wordReveal textToSound shapeOperators shapeModifiers shapeGroups shapeEffects shapeMasks shapeToSound'.split(
    ' ',
  ),
)

/**
 * The component type is taken from InspectorSection, so table entries and contributed sections
 * have to accept the same props.
 */
type Section = InspectorSection['Section']
/** With the words by which it is found, and the kinds of clips that it is for unless it is for all. */
type Entry = readonly [Section, words: InspectorSection['words'], clipTypes?: readonly ClipType[]]
/** Those of a tab by their ids. */
type Sections = Readonly<Record<string, Entry>>

/**
 * Used under three ids: transform, textTransform and shapeTransform. With no third element it has
 * no clip type limit, so only the category and tab decide where it shows.
 */
const TRANSFORM: Entry = [
  TransformSection,
  'transform position skalierung größe drehung rotation deckkraft opacity scale bewegung',
]
/**
 * Shared by the video frame tab, the text content tab and the shape form tab, as anchor,
 * textAnchor and shapeAnchor.
 */
const ANCHOR: Entry = [AnchorSection, 'ankerpunkt']
/**
 * Placed twice, as blending for video and shapeBlending for shapes; a change to these search words
 * affects both places.
 */
const BLENDING: Entry = [BlendSection, 'mischen mischmodus blend ebene multiplizieren aufhellen matte']
/**
 * Neither of its ids, maskShape and shapeMask, is in OF_ONE, unlike those of the drawn masks
 * below.
 */
const MASK_SHAPE: Entry = [MaskChoiceSection, 'maskenform']
/**
 * Its ids masks and shapeMasks are both in OF_ONE. The flag hangs on the id and not on this
 * constant, so a further place for it needs its new id added there too.
 */
const MASKS: Entry = [BezierMasksSection, 'gezeichnete masken']
/**
 * Stands under effects, textEffects and shapeEffectStack. The similar id shapeEffects belongs to
 * another component, ShapeEffectsList, which edits the effects kept in a shape's own props.
 */
const EFFECTS: Entry = [EffectsStackSection, 'effekte filter effect fx preset unschärfe weichzeichnen blur']
/**
 * Serves six tabs. Each gives it an id of its own, such as einblendenTiming or shapeTiming, so
 * that the entries stay distinct in the flat list.
 */
const TIMING: Entry = [AnimationTimingSection, 'zeitverlauf animation']
/**
 * All three of its ids, audioToKeyframes, textToSound and shapeToSound, are listed in OF_ONE, so
 * each flattened entry gets ofOne: true.
 */
const TO_SOUND: Entry = [AudioToKeyframesSection, 'audio to keyframes musik rhythmus']

/** What the inspector shows, and where. A tab without a section doesn't compile; features bring those of "styles". */
const SECTIONS: {
  /**
   * The mapped type demands a key for each tab of each category except 'styles', so a new tab in
   * the panels breaks the build here until it gets its sections. Section ids are plain strings and
   * are not checked: an id renamed here but not in OF_ONE compiles and silently loses its ofOne
   * flag.
   */
  [Category in InspectorCategory]: Readonly<Record<Exclude<TabOf<Category>, 'styles'>, Sections>>
} = {
  video: {
    simple: { transform: TRANSFORM, audioToKeyframes: TO_SOUND },
    effekte: { effects: EFFECTS },
    layer: { blending: BLENDING },
    quality: {
      enhance: [EnhanceSection, 'bild verbessern qualität schärfe klarheit kontrast'],
      denoise: [DenoiseSection, 'entrauschen rauschen', MEDIUM_PICTURES],
      lighting: [LightingSection, 'licht', MEDIUM_PICTURES],
      deflicker: [DeflickerSection, 'flimmern', ['video']],
      retouch: [RetouchSection, 'retusche', MEDIUM_PICTURES],
      motionBlur: [MotionBlurSection, 'bewegungsunschärfe'],
    },
    frame: {
      fit: [FitSection, 'einpassung ausfüllen spiegeln'],
      backgroundBlur: [BackgroundBlurSection, 'unscharfer hintergrund unscharf ränder', MEDIUM_PICTURES],
      crop: [
        CropSection,
        'zuschnitt zuschneiden crop bildformat schwarze balken',
        clipTypesThatAre('cropped'),
      ],
      maskShape: MASK_SHAPE,
      masks: MASKS,
      split: [SplitSection, 'aufteilung splitscreen', MEDIUM_PICTURES],
      clipRect: [ClipRectSection, 'auf box begrenzen rundung ecken'],
      anchor: ANCHOR,
    },
  },
  audio: {
    einfach: {
      clipType: [ClipTypeSection, 'clip-typ lautheit lufs sprache dialog musik sfx atmo'],
      volume: [VolumeSection, 'lautstärke ton audio volume pegel balance pan stumm'],
      fades: [FadesSection, 'ein-/ausblenden einblenden ausblenden ton audio fade'],
      ducking: [DuckingSection, 'auto-ducking ton audio ducking sprache musik'],
    },
    optimierung: { audioEffects: [AudioEffectsSections, AUDIO_EFFECT_WORDS] },
  },
  speed: {
    standard: {
      constantSpeed: [
        ConstantSpeedSection,
        'geschwindigkeit speed tempo zeitlupe zeitraffer rückwärts umkehren',
      ],
      speedCurve: [
        SpeedCurveSection,
        'geschwindigkeitskurve kurve speed tempo zeitlupe zeitraffer ramp rampe',
      ],
      smoothMotion: [SmoothMotionSection, 'weiche zeitlupe', ['video']],
    },
    transitions: {
      speedEffects: [SpeedEffectsSection, 'geschwindigkeitseffekte flash-zoom glitch whip-blur schockwelle'],
    },
  },
  animation: {
    einblenden: { einblendenTiming: TIMING, einblenden: [PictureAnimationSection, 'einblenden animation'] },
    ausblenden: { ausblendenTiming: TIMING, ausblenden: [PictureAnimationSection, 'ausblenden animation'] },
    kombo: { komboTiming: TIMING, kombo: [PictureAnimationSection, 'kombo animation'] },
    schleife: { schleifeTiming: TIMING, schleife: [PictureAnimationSection, 'schleife animation loop'] },
    uebergang: {
      transition: [
        TransitionSection,
        'übergang transition schnitt überblendung kreuzblende schwarzblende weißblende wischen schieben',
      ],
    },
  },
  [TEXT_SUBCATEGORIES]: {
    inhalt: {
      text: [TextContentSection, 'text inhalt titel'],
      textTransform: TRANSFORM,
      textFrame: [TextFrameSection, 'textrahmen rahmen textbox zeilen spalten'],
      textAnchor: ANCHOR,
      textPath: [TextPathSection, 'pfad bogen kreis welle spirale'],
      wordLook: [WordLookSection, 'einzelne wörter wortfarbe'],
    },
    stil: {
      textFont: [FontSection, 'schrift schriftart font größe fett kursiv zeilenhöhe zeichenabstand'],
      textColor: [ColorSection, 'farbe verlauf'],
      textOutline: [OutlineSection, 'kontur rand outline'],
      textShadow: [ShadowSection, 'schatten'],
      textGlow: [GlowSection, 'leuchten glow'],
      textBackground: [BackgroundSection, 'hintergrund kasten box'],
      textDepth: [FurtherStyleSection, 'form und tiefe 3d'],
      textStyles: [TextStyleSection, 'stile vorlage'],
    },
    animation: {
      animationTiming: TIMING,
      wordReveal: [WordRevealSection, 'wörter nacheinander'],
      textAnimation: [
        TextAnimationSection,
        'animation einblenden ausblenden kombo schleife schreibmaschine typewriter',
      ],
      textScroll: [ScrollSection, 'durchlaufen abspann laufband credits'],
      textSteadyTimes: [SteadyTimesSection, 'feste zeiten'],
      textToSound: TO_SOUND,
    },
    animator: { animators: [AnimatorsSection, 'animator buchstaben zeichen stagger wave'] },
    effekte: { textEffects: EFFECTS },
  },
  [SHAPE_INSPECTOR]: {
    form: {
      shapeTransform: TRANSFORM,
      shapeStretch: [StretchSection, 'verformung neigung'],
      shapeGeometry: [GeometrySection, 'form art größe breite höhe ecken radius'],
      shapeAnchor: ANCHOR,
      shapeFill: [FillSection, 'füllung farbe verlauf'],
      shapeStroke: [StrokeSection, 'kontur strich gestrichelt'],
    },
    pfad: {
      shapeOperators: [OperatorsSection, 'trim paths repeater kopien merge paths'],
      shapeModifiers: [ModifiersSection, 'pfad-modifikatoren zig zag offset twist wiggle round corners'],
      shapeEmitter: [EmitterSection, 'partikel'],
      shapeGroups: [GroupsSection, 'gruppen'],
    },
    wirkung: {
      shapeEffects: [ShapeEffectsList, 'effekte wirkung schatten shadow glow blur unschärfe'],
      shapeBlending: BLENDING,
      shapeMask: MASK_SHAPE,
      shapeMasks: MASKS,
    },
    bewegung: {
      shapeExpressions: [ExpressionsSection, 'expressions ausdrücke wiggle'],
      shapeTiming: TIMING,
      shapeAnimation: [ShapeAnimationSection, 'animation bewegung einblenden ausblenden schleife'],
      shapeToSound: TO_SOUND,
    },
    effekte: { shapeEffectStack: EFFECTS },
  },
  [LOOK_INSPECTOR]: {},
}

/**
 * Three nested loops turn table keys into fields. For example, video > quality > deflicker becomes
 * { id: 'deflicker', category: 'video', tab: 'quality', clipTypes: ['video'], ofOne: false } plus
 * its words and component. An entry without a third element gets clipTypes undefined, which the
 * lookup reads as "for all". Object.entries gives category and tab as plain strings, hence the
 * cast. The look section is written by hand because its category has no tabs; having no tab
 * itself, it matches whichever tab is asked for.
 */
const INSPECTOR_SECTIONS: readonly InspectorSection[] = [
  { id: 'look', category: LOOK_INSPECTOR, words: 'look overlay', Section: LookSection },
  ...Object.entries<Record<string, Sections>>(SECTIONS).flatMap(([category, tabs]) =>
    Object.entries(tabs).flatMap(([tab, sections]) =>
      Object.entries(sections).map(
        ([id, [Section, words, clipTypes]]) =>
          ({ id, category, tab, words, clipTypes, Section, ofOne: OF_ONE.has(id) }) as InspectorSection,
      ),
    ),
  ),
]

/**
 * Contributed sections are fetched on each call and come after the built-in ones. Leaving out tab
 * returns the whole category, and an entry without a tab passes for any tab. For example,
 * ('shape', 'video', 'quality') keeps enhance and motionBlur, which name no clip types, but drops
 * deflicker, which is for 'video' alone. The category is not compared with the clip type, so
 * choosing a fitting one is up to the caller. No match gives an empty array, and the array is new
 * on each call, so compare its contents and not its identity.
 */
export const sectionsAt = (clipType: ClipType, category: string, tab?: string) =>
  [...INSPECTOR_SECTIONS, ...contributed('sections')].filter(
    (entry) =>
      entry.category === category &&
      (tab === undefined || entry.tab === undefined || entry.tab === tab) &&
      (!entry.clipTypes || entry.clipTypes.includes(clipType)),
  )
