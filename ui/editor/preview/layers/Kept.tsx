import { type ReactNode, useCallback, useState } from 'react'
import { createPortal } from 'react-dom'

interface KeptProps {
  children: ReactNode
  /** Puts the content in its place. */
  wrap(content: ReactNode): ReactNode
}

function Place({ box }: { box: HTMLElement }) {
  const put = useCallback((place: HTMLElement | null) => place?.append(box), [box])
  return <div ref={put} data-kept="" className="contents" />
}

/** Content that can be wrapped in something else without loading anew: a video goes on where it is. */
export function Kept({ children, wrap }: KeptProps) {
  const [box] = useState(() => {
    const box = globalThis.document?.createElement('div')
    if (box) box.className = 'contents'
    return box
  })
  // Drawn as text, nothing is loaded.
  if (!box) return wrap(children)
  return (
    <>
      {wrap(<Place box={box} />)}
      {createPortal(children, box)}
    </>
  )
}
