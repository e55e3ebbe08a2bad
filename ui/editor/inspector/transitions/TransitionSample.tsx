import { useRef } from 'react'
import type { Transition } from '@/common/project'
import { mixesClips } from '@/common/timeline'
import { PREVIEW_PICTURES } from '@/ui/pictures'
import {
  boxStyle,
  coversOf,
  moveStyle,
  newTransition,
  paintCut,
  type TransitionClip,
  type TransitionEntry,
  TransitionFilterDefs,
  TransitionOverlay,
  transitionStyle,
} from '@/ui/render/transitions'
import { useInnerSize } from '@/ui/shell/kit'

/** Transitions move and blur by the pixels of a film, so the sample is one, made small. */
const FILM = { width: 1920, height: 1080 }

interface TransitionSampleProps {
  entry: TransitionEntry
  /** Its place in the catalogue, which picks the pictures. */
  index: number
  /** 0 to 1 over both clips. */
  progress: number
}

const Picture = ({ clip, picture }: { clip: TransitionClip; picture: string }) => (
  <div className="absolute inset-0">
    <img src={picture} alt="" className="size-full object-cover" style={transitionStyle(clip)} />
    <TransitionOverlay clip={clip} />
  </div>
)

interface Pair {
  transition: Transition
  progress: number
  id: string
  before: string
  after: string
}

const MixedPair = ({ transition, progress, id, before, after }: Pair) => {
  const painting = paintCut({ transition, progress }, FILM, id)
  return (
    <span className="absolute inset-0" style={boxStyle(painting, true)}>
      <TransitionFilterDefs spec={painting.filter} />
      <img src={before} alt="" className={WHOLE} style={moveStyle(painting, 'from', painting.from)} />
      <img src={after} alt="" className={WHOLE} style={moveStyle(painting, 'to', painting.to)} />
      {coversOf(painting, true).map((cover, i) => (
        <span key={i} className="absolute inset-0 z-10" style={cover} />
      ))}
    </span>
  )
}
const WHOLE = 'absolute inset-0 size-full object-cover'

const SeparatePair = ({ transition, progress, id, before, after }: Pair) =>
  progress < 0.5 ? (
    <Picture clip={{ id, transitionOut: transition, transitionOutProgress: progress * 2 }} picture={before} />
  ) : (
    <Picture
      clip={{ id, transitionIn: transition, transitionInProgress: progress * 2 - 1 }}
      picture={after}
    />
  )

/** Two pictures with a transition at their cut, drawn as the preview draws it. */
export function TransitionSample({ entry, index, progress }: TransitionSampleProps) {
  const box = useRef<HTMLSpanElement>(null)
  const { width, height } = useInnerSize(box)
  const scale = Math.max(width / FILM.width, height / FILM.height)
  const transition = newTransition(entry)
  const Pictures = mixesClips(transition) ? MixedPair : SeparatePair
  const count = PREVIEW_PICTURES.length
  return (
    <span ref={box} className="absolute inset-0 flex items-center justify-center bg-black">
      <span className="relative shrink-0 overflow-hidden" style={{ ...FILM, transform: `scale(${scale})` }}>
        <Pictures
          transition={transition}
          progress={progress}
          id={`sample-${entry.id}`}
          before={PREVIEW_PICTURES[index % count]!}
          after={PREVIEW_PICTURES[(index + 1 + Math.floor(index / count)) % count]!}
        />
      </span>
    </span>
  )
}

export const sampleStill = (index: number) => PREVIEW_PICTURES[index % PREVIEW_PICTURES.length]!
