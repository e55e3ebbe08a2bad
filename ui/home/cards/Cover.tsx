/*
 * Shows a project's thumbnail and falls back to an icon when there is none or it fails to load.
 * The shape is known only after loading, so a picture first fills the frame and may then change to
 * the upright layout.
 */
import { useState } from 'react'
import { type HomeProjectEntry, hasPicture } from '@/ui/projects'
import { cx, Icon } from '@/ui/shell/kit'

interface CoverProps {
  entry: HomeProjectEntry
  /** Shows an upright picture whole, over a blurred copy. */
  fitsUpright?: boolean
  iconSize?: number
}

/** A project's picture, or a sign in its place. */
export function Cover({ entry, fitsUpright = false, iconSize = 28 }: CoverProps) {
  const [upright, setUpright] = useState(false)
  // Holds the picture that failed instead of a flag, so a new thumbnail is tried again by itself.
  const [broken, setBroken] = useState<string | null>(null)
  if (!hasPicture(entry) || entry.thumbnail === broken)
    return (
      <span className="grid size-full place-items-center text-muted/60">
        <Icon name="movie" size={iconSize} />
      </span>
    )
  const picture = (className: string) => (
    <img
      src={entry.thumbnail!}
      alt=""
      draggable={false}
      decoding="async"
      onError={() => setBroken(entry.thumbnail)}
      onLoad={(event) => {
        // A 720 × 1280 picture counts as upright, a square one does not.
        const { naturalWidth, naturalHeight } = event.currentTarget
        setUpright(fitsUpright && naturalHeight > naturalWidth)
      }}
      className={cx('absolute inset-0 size-full', className)}
    />
  )
  if (!upright) return picture('object-cover')
  return (
    <>
      {picture('scale-125 object-cover opacity-60 blur-lg')}
      {picture('object-contain')}
    </>
  )
}
