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
import { AudioEffectsSections } from '../audio/EffectsSections'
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
import { EnhanceSection } from '../picture/EnhanceSection'
import { FitSection } from '../picture/FitSection'
import { MotionBlurSection } from '../picture/MotionBlurSection'
import { DeflickerSection, DenoiseSection, LightingSection } from '../picture/QualitySections'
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
  'audioToKeyframes effects masks transition text wordLook wordReveal textToSound textEffects shapeOperators shapeModifiers shapeGroups shapeEffects shapeMasks shapeExpressions shapeToSound shapeEffectStack'.split(
    ' ',
  ),
)

type Section = InspectorSection['Section']
/** Those of a tab by their ids, with the kinds of clips that one is for unless it is for all. */
type Sections = Readonly<Record<string, Section | readonly [Section, readonly ClipType[]]>>

/** What the inspector shows, and where. A tab without a section doesn't compile; features bring those of "styles". */
const SECTIONS: {
  [Category in InspectorCategory]: Readonly<Record<Exclude<TabOf<Category>, 'styles'>, Sections>>
} = {
  video: {
    simple: { transform: TransformSection, audioToKeyframes: AudioToKeyframesSection },
    effekte: { effects: EffectsStackSection },
    layer: { blending: BlendSection },
    quality: {
      enhance: EnhanceSection,
      denoise: [DenoiseSection, MEDIUM_PICTURES],
      lighting: [LightingSection, MEDIUM_PICTURES],
      deflicker: [DeflickerSection, ['video']],
      retouch: [RetouchSection, MEDIUM_PICTURES],
      motionBlur: MotionBlurSection,
    },
    frame: {
      fit: FitSection,
      backgroundBlur: [BackgroundBlurSection, MEDIUM_PICTURES],
      crop: [CropSection, clipTypesThatAre('cropped')],
      maskShape: MaskChoiceSection,
      masks: BezierMasksSection,
      split: [SplitSection, MEDIUM_PICTURES],
      clipRect: ClipRectSection,
      anchor: AnchorSection,
    },
  },
  audio: {
    einfach: {
      clipType: ClipTypeSection,
      volume: VolumeSection,
      fades: FadesSection,
      ducking: DuckingSection,
    },
    optimierung: { audioEffects: AudioEffectsSections },
  },
  speed: {
    standard: {
      constantSpeed: ConstantSpeedSection,
      speedCurve: SpeedCurveSection,
      smoothMotion: [SmoothMotionSection, ['video']],
    },
    transitions: { speedEffects: SpeedEffectsSection },
  },
  animation: {
    einblenden: { einblendenTiming: AnimationTimingSection, einblenden: PictureAnimationSection },
    ausblenden: { ausblendenTiming: AnimationTimingSection, ausblenden: PictureAnimationSection },
    kombo: { komboTiming: AnimationTimingSection, kombo: PictureAnimationSection },
    schleife: { schleifeTiming: AnimationTimingSection, schleife: PictureAnimationSection },
    uebergang: { transition: TransitionSection },
  },
  [TEXT_SUBCATEGORIES]: {
    inhalt: {
      text: TextContentSection,
      textTransform: TransformSection,
      textFrame: TextFrameSection,
      textAnchor: AnchorSection,
      textPath: TextPathSection,
      wordLook: WordLookSection,
    },
    stil: {
      textFont: FontSection,
      textColor: ColorSection,
      textOutline: OutlineSection,
      textShadow: ShadowSection,
      textGlow: GlowSection,
      textBackground: BackgroundSection,
      textDepth: FurtherStyleSection,
      textStyles: TextStyleSection,
    },
    animation: {
      animationTiming: AnimationTimingSection,
      wordReveal: WordRevealSection,
      textAnimation: TextAnimationSection,
      textScroll: ScrollSection,
      textSteadyTimes: SteadyTimesSection,
      textToSound: AudioToKeyframesSection,
    },
    animator: { animators: AnimatorsSection },
    effekte: { textEffects: EffectsStackSection },
  },
  [SHAPE_INSPECTOR]: {
    form: {
      shapeTransform: TransformSection,
      shapeStretch: StretchSection,
      shapeGeometry: GeometrySection,
      shapeAnchor: AnchorSection,
      shapeFill: FillSection,
      shapeStroke: StrokeSection,
    },
    pfad: {
      shapeOperators: OperatorsSection,
      shapeModifiers: ModifiersSection,
      shapeEmitter: EmitterSection,
      shapeGroups: GroupsSection,
    },
    wirkung: {
      shapeEffects: ShapeEffectsList,
      shapeBlending: BlendSection,
      shapeMask: MaskChoiceSection,
      shapeMasks: BezierMasksSection,
    },
    bewegung: {
      shapeExpressions: ExpressionsSection,
      shapeTiming: AnimationTimingSection,
      shapeAnimation: ShapeAnimationSection,
      shapeToSound: AudioToKeyframesSection,
    },
    effekte: { shapeEffectStack: EffectsStackSection },
  },
  [LOOK_INSPECTOR]: {},
}

const INSPECTOR_SECTIONS: readonly InspectorSection[] = [
  { id: 'look', category: LOOK_INSPECTOR, Section: LookSection },
  ...Object.entries<Record<string, Sections>>(SECTIONS).flatMap(([category, tabs]) =>
    Object.entries(tabs).flatMap(([tab, sections]) =>
      Object.entries(sections).map(([id, entry]) => {
        const [Section, clipTypes] = Array.isArray(entry) ? entry : [entry]
        return {
          id,
          category,
          tab,
          clipTypes,
          Section,
          ...(OF_ONE.has(id) && { ofOne: true }),
        } as InspectorSection
      }),
    ),
  ),
]

export const sectionsAt = (clipType: ClipType, category: string, tab?: string) =>
  [...INSPECTOR_SECTIONS, ...contributed('sections')].filter(
    (entry) =>
      entry.category === category &&
      (tab === undefined || entry.tab === undefined || entry.tab === tab) &&
      (!entry.clipTypes || entry.clipTypes.includes(clipType)),
  )
