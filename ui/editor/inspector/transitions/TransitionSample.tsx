import { useLayoutEffect, useRef, useState } from 'react'
import { isCrossfadeTransition } from '@/common/timeline'
import {
  newTransition,
  type TransitionClip,
  type TransitionEntry,
  TransitionOverlay,
  transitionStyle,
} from '@/ui/render/transitions'
import { PREVIEW_PICTURES } from './pictures'

/** Transitions move and blur by the pixels of a film, so the sample is one, made small. */
const FILM = { width: 1920, height: 1080 }

interface TransitionSampleProps {
  entry: TransitionEntry
  /** Its place in the catalogue, which picks the pictures. */
  index: number
  /** 0 to 1 over both clips. */
  progress: number
}

function Picture({ clip, picture }: { clip: TransitionClip; picture: string }) {
  return (
    <div className="absolute inset-0">
      <img src={picture} alt="" className="size-full object-cover" style={transitionStyle(clip)} />
      <TransitionOverlay clip={clip} />
    </div>
  )
}

/** Two pictures with a transition at their cut, drawn as the preview draws it. */
export function TransitionSample({ entry, index, progress }: TransitionSampleProps) {
  const box = useRef<HTMLSpanElement>(null)
  const [scale, setScale] = useState(0)
  useLayoutEffect(() => {
    const { clientWidth, clientHeight } = box.current!
    setScale(Math.max(clientWidth / FILM.width, clientHeight / FILM.height))
  }, [])
  const transition = newTransition(entry)
  const id = `sample-${entry.id}`
  const count = PREVIEW_PICTURES.length
  const before = PREVIEW_PICTURES[index % count]!
  const after = PREVIEW_PICTURES[(index + 1 + Math.floor(index / count)) % count]!
  const isOver = progress >= 0.5
  return (
    <span ref={box} className="absolute inset-0 flex items-center justify-center bg-black">
      <span className="relative shrink-0 overflow-hidden" style={{ ...FILM, transform: `scale(${scale})` }}>
        {(!isOver || isCrossfadeTransition(transition)) && (
          <Picture
            clip={isOver ? { id } : { id, transitionOut: transition, transitionOutProgress: progress * 2 }}
            picture={before}
          />
        )}
        {isOver && (
          <Picture
            clip={{
              id: `${id}-in`,
              transitionIn: transition,
              transitionInProgress: progress * 2 - 1,
            }}
            picture={after}
          />
        )}
      </span>
    </span>
  )
}

export const sampleStill = (index: number) => PREVIEW_PICTURES[index % PREVIEW_PICTURES.length]!
