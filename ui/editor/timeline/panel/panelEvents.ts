import { useEffect, useState } from 'react'

const TOGGLE_SEARCH = 'zq:toggle-timeline-search'

/** The search bar opens and closes by the editor's command. */
export function useSearchOpen(): [open: boolean, setOpen: (open: boolean) => void] {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    const toggle = () => setOpen((current) => !current)
    window.addEventListener(TOGGLE_SEARCH, toggle)
    return () => window.removeEventListener(TOGGLE_SEARCH, toggle)
  }, [])
  return [open, setOpen]
}
