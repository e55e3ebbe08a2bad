import { type CSSProperties, type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import type { Mat3, TextStyle } from '@/common/graphics'
import { pageTextMeasurer } from '@/ui/render/graphics'
import { useStage } from '../stage'
import { cssTextAlign, placeTextEditor } from './placement'

interface TextEditOverlayProps {
  text: string
  textDoc: TextStyle
  world: Mat3
  onChange: (text: string) => void
  /** Called once when the editing ends, however it does, and before whenever it is saved. */
  onCommit: (goesOn: boolean) => void
}

const CAPS: Partial<Record<TextStyle['caps'], CSSProperties>> = {
  allCaps: { textTransform: 'uppercase' },
  smallCaps: { fontVariantCaps: 'small-caps' },
}

/**
 * The field in which a text of the picture is written. Its letters are drawn by the picture itself, so that
 * nothing moves when the field is gone; it shows its own while the text's frame has no room for all of them.
 */
export function TextEditOverlay({ text, textDoc, world, onChange, onCommit }: TextEditOverlayProps) {
  const { place } = useStage()
  const field = useRef<HTMLTextAreaElement>(null)
  const isDone = useRef(false)
  const latest = useRef(onCommit)
  latest.current = onCommit
  const commit = useRef(() => {
    if (isDone.current) return
    isDone.current = true
    latest.current(false)
  }).current

  useLayoutEffect(() => {
    field.current?.focus({ preventScroll: true })
    field.current?.select()
  }, [])

  useEffect(() => {
    let isMounted = true
    const press = ({ target }: PointerEvent) => {
      const isHandle = target instanceof Element && target.closest('[data-text-box-handle]')
      if (target !== field.current && !isHandle) commit()
    }
    addEventListener('pointerdown', press, true)
    return () => {
      isMounted = false
      removeEventListener('pointerdown', press, true)
      // React may mount it again at once.
      queueMicrotask(() => {
        if (!isMounted && !field.current?.isConnected) commit()
      })
    }
  }, [commit])

  const placed = placeTextEditor(textDoc, world, place, pageTextMeasurer())
  if (!placed) return null
  const { left, top, width, height, transform, scale, padding, lineHeight, isCutOff } = placed
  const press = (event: KeyboardEvent) => {
    event.stopPropagation()
    const ends = event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey))
    if (!ends) return
    event.preventDefault()
    commit()
  }
  return (
    <textarea
      ref={field}
      aria-label="Text bearbeiten"
      value={text}
      spellCheck={false}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={press}
      onKeyUp={(event) => event.stopPropagation()}
      // Still the active one, it is saved or rests while another window has the focus.
      onBlur={() => (document.activeElement === field.current ? onCommit(true) : commit())}
      className={`absolute z-10 resize-none overflow-hidden border-0 p-0 caret-accent outline-1 outline-accent outline-dashed selection:bg-accent/40 ${isCutOff ? 'bg-surface-3 text-text' : 'bg-transparent text-transparent selection:text-transparent'}`}
      style={
        {
          left,
          top,
          width,
          height,
          transform,
          transformOrigin: '0 0',
          paddingLeft: padding,
          paddingRight: padding,
          fontFamily: textDoc.font,
          fontWeight: textDoc.weight,
          fontStyle: textDoc.italic ? 'italic' : 'normal',
          fontSize: textDoc.size * scale,
          lineHeight: `${lineHeight}px`,
          letterSpacing: `${textDoc.tracking / 1000}em`,
          whiteSpace: textDoc.box ? 'pre-wrap' : 'pre',
          overflowWrap: textDoc.box ? 'break-word' : 'normal',
          ...cssTextAlign(textDoc.align),
          ...CAPS[textDoc.caps],
        } as CSSProperties
      }
    />
  )
}
