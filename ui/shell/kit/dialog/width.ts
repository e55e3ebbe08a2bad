import { type RefObject, useLayoutEffect } from 'react'

const open = new Map<object, number>()

/** Tells the page how wide its widest dialog is, so that messages keep off its buttons. */
export function useToldWidth(dialog: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const tell = () => {
      const { style } = document.documentElement
      if (open.size === 0) style.removeProperty('--dialog-width')
      else style.setProperty('--dialog-width', `${Math.max(...open.values())}px`)
    }
    open.set(dialog, dialog.current?.offsetWidth ?? 0)
    tell()
    return () => {
      open.delete(dialog)
      tell()
    }
  }, [dialog])
}
