/*
 * Renders the development page named in the URL hash, or a list of the found paths when none
 * matches. The hash is read once per load, so a change of it reloads the document.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { keepSecondPress, keepWriting, lendPage } from '@/ui/app'
import { playOneAtATime } from '@/ui/shell/kit'
import '../styles.css'

// Any folder may hold `<name>.dev.tsx` with a default component; it opens as `dev.html#<name>`.
const pages = import.meta.glob<{ default: React.ComponentType }>([
  '../**/*.dev.tsx',
  '../../tests/sheets/**/*.dev.tsx',
])

/**
 * The slash before the name makes it match whole: `Card` finds `/Card.dev.tsx`, not
 * `/DialogCard.dev.tsx`. The value is a loader, so finding a page doesn't load it yet.
 */
const findPage = (name: string) =>
  Object.entries(pages).find(([path]) => path.endsWith(`/${name}.dev.tsx`))?.[1]

async function show() {
  lendPage()
  keepWriting()
  keepSecondPress()
  playOneAtATime()
  const load = findPage(location.hash.slice(1))
  const root = createRoot(document.getElementById('root')!)
  if (!load) {
    root.render(
      <ul className="p-6 text-text">
        {Object.keys(pages).map((path) => (
          <li key={path}>{path}</li>
        ))}
      </ul>,
    )
    return
  }
  const Page = (await load()).default
  root.render(
    <StrictMode>
      <Page />
    </StrictMode>,
  )
}

void show()
addEventListener('hashchange', () => location.reload())
