import type { ComponentType } from 'react'
import {
  ANIMATION_CATEGORIES,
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
  'text wordLook wordReveal textToSound textEffects shapeOperators shapeModifiers shapeGroups shapeEffects shapeMasks shapeExpressions shapeToSound shapeEffectStack'.split(
    ' ',
  ),
)

const sectionsOf =
  <Category extends InspectorCategory>(category: Category) =>
  (tab: TabOf<Category>, sections: Record<string, ComponentType>): InspectorSection[] =>
    Object.entries(sections).map(([id, Section]) => ({
      id,
      category,
      tab,
      ...(OF_ONE.has(id) && { ofOne: true }),
      Section,
    })) as InspectorSection[]
const ofTexts = sectionsOf(TEXT_SUBCATEGORIES)
const ofShapes = sectionsOf(SHAPE_INSPECTOR)

/** What the inspector shows, and where; features add theirs behind. Tabs without a section do not appear. */
const INSPECTOR_SECTIONS: readonly InspectorSection[] = [
  { id: 'transform', category: 'video', tab: 'simple', Section: TransformSection },
  { id: 'audioToKeyframes', ofOne: true, category: 'video', tab: 'simple', Section: AudioToKeyframesSection },
  { id: 'effects', ofOne: true, category: 'video', tab: 'effekte', Section: EffectsStackSection },
  { id: 'blending', category: 'video', tab: 'layer', Section: BlendSection },
  { id: 'enhance', category: 'video', tab: 'quality', Section: EnhanceSection },
  { id: 'denoise', category: 'video', tab: 'quality', clipTypes: MEDIUM_PICTURES, Section: DenoiseSection },
  { id: 'lighting', category: 'video', tab: 'quality', clipTypes: MEDIUM_PICTURES, Section: LightingSection },
  { id: 'deflicker', category: 'video', tab: 'quality', clipTypes: ['video'], Section: DeflickerSection },
  { id: 'retouch', category: 'video', tab: 'quality', clipTypes: MEDIUM_PICTURES, Section: RetouchSection },
  { id: 'motionBlur', category: 'video', tab: 'quality', Section: MotionBlurSection },
  { id: 'fit', category: 'video', tab: 'frame', Section: FitSection },
  {
    id: 'backgroundBlur',
    category: 'video',
    tab: 'frame',
    clipTypes: MEDIUM_PICTURES,
    Section: BackgroundBlurSection,
  },
  {
    id: 'crop',
    category: 'video',
    tab: 'frame',
    clipTypes: clipTypesThatAre('cropped'),
    Section: CropSection,
  },
  { id: 'look', category: LOOK_INSPECTOR, Section: LookSection },
  { id: 'maskShape', category: 'video', tab: 'frame', Section: MaskChoiceSection },
  { id: 'masks', ofOne: true, category: 'video', tab: 'frame', Section: BezierMasksSection },
  { id: 'split', category: 'video', tab: 'frame', clipTypes: MEDIUM_PICTURES, Section: SplitSection },
  { id: 'clipRect', category: 'video', tab: 'frame', Section: ClipRectSection },
  { id: 'anchor', category: 'video', tab: 'frame', Section: AnchorSection },
  { id: 'clipType', category: 'audio', tab: 'einfach', Section: ClipTypeSection },
  { id: 'volume', category: 'audio', tab: 'einfach', Section: VolumeSection },
  { id: 'fades', category: 'audio', tab: 'einfach', Section: FadesSection },
  { id: 'ducking', category: 'audio', tab: 'einfach', Section: DuckingSection },
  { id: 'audioEffects', category: 'audio', tab: 'optimierung', Section: AudioEffectsSections },
  { id: 'constantSpeed', category: 'speed', tab: 'standard', Section: ConstantSpeedSection },
  { id: 'speedCurve', category: 'speed', tab: 'standard', Section: SpeedCurveSection },
  {
    id: 'smoothMotion',
    category: 'speed',
    tab: 'standard',
    clipTypes: ['video'],
    Section: SmoothMotionSection,
  },
  { id: 'speedEffects', category: 'speed', tab: 'transitions', Section: SpeedEffectsSection },
  ...ANIMATION_CATEGORIES.filter(({ id }) => id !== 'uebergang').flatMap(
    ({ id: tab }): InspectorSection[] => [
      { id: `${tab}Timing`, category: 'animation', tab, Section: AnimationTimingSection },
      { id: tab, category: 'animation', tab, Section: PictureAnimationSection },
    ],
  ),
  { id: 'transition', ofOne: true, category: 'animation', tab: 'uebergang', Section: TransitionSection },
  ...ofTexts('inhalt', {
    text: TextContentSection,
    textTransform: TransformSection,
    textFrame: TextFrameSection,
    textAnchor: AnchorSection,
    textPath: TextPathSection,
    wordLook: WordLookSection,
  }),
  ...ofTexts('stil', {
    textFont: FontSection,
    textColor: ColorSection,
    textOutline: OutlineSection,
    textShadow: ShadowSection,
    textGlow: GlowSection,
    textBackground: BackgroundSection,
    textDepth: FurtherStyleSection,
    textStyles: TextStyleSection,
  }),
  ...ofTexts('animation', {
    animationTiming: AnimationTimingSection,
    wordReveal: WordRevealSection,
    textAnimation: TextAnimationSection,
    textScroll: ScrollSection,
    textSteadyTimes: SteadyTimesSection,
    textToSound: AudioToKeyframesSection,
  }),
  ...ofTexts('animator', { animators: AnimatorsSection }),
  ...ofTexts('effekte', { textEffects: EffectsStackSection }),
  ...ofShapes('form', {
    shapeTransform: TransformSection,
    shapeStretch: StretchSection,
    shapeGeometry: GeometrySection,
    shapeAnchor: AnchorSection,
    shapeFill: FillSection,
    shapeStroke: StrokeSection,
  }),
  ...ofShapes('pfad', {
    shapeOperators: OperatorsSection,
    shapeModifiers: ModifiersSection,
    shapeEmitter: EmitterSection,
    shapeGroups: GroupsSection,
  }),
  ...ofShapes('wirkung', {
    shapeEffects: ShapeEffectsList,
    shapeBlending: BlendSection,
    shapeMask: MaskChoiceSection,
    shapeMasks: BezierMasksSection,
  }),
  ...ofShapes('bewegung', {
    shapeExpressions: ExpressionsSection,
    shapeTiming: AnimationTimingSection,
    shapeAnimation: ShapeAnimationSection,
    shapeToSound: AudioToKeyframesSection,
  }),
  ...ofShapes('effekte', { shapeEffectStack: EffectsStackSection }),
]

export const sectionsAt = (clipType: ClipType, category: string, tab?: string) =>
  [...INSPECTOR_SECTIONS, ...contributed('sections')].filter(
    (entry) =>
      entry.category === category &&
      (tab === undefined || entry.tab === undefined || entry.tab === tab) &&
      (!entry.clipTypes || entry.clipTypes.includes(clipType)),
  )
