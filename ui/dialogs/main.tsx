/*
 * Starts the dialog page: it fetches the content once, then draws either a message or a file
 * dialog into the root element, depending on its kind.
 */
import { createRoot } from 'react-dom/client'
import { leaveKeysToComposition } from '@/ui/shell/kit'
import '../styles.css'
import './dialogs.css'
import { getContent } from './client'
import { FileDialog } from './FileDialog'
import { MessageDialog } from './MessageDialog'

async function show() {
  leaveKeysToComposition()
  const content = await getContent()
  const root = createRoot(document.getElementById('root')!)
  root.render(
    content.kind === 'message' ? <MessageDialog {...content.options} /> : <FileDialog {...content} />,
  )
}

void show()
