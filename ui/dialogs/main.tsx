import { createRoot } from 'react-dom/client'
import '../styles.css'
import './dialogs.css'
import { getContent } from './client'
import { FileDialog } from './FileDialog'
import { MessageDialog } from './MessageDialog'

async function show() {
  const content = await getContent()
  const root = createRoot(document.getElementById('root')!)
  root.render(
    content.kind === 'message' ? <MessageDialog {...content.options} /> : <FileDialog {...content} />,
  )
}

void show()
