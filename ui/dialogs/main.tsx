import { createRoot } from 'react-dom/client'
import '../styles.css'
import './dialogs.css'
import { getContent } from './client'
import { MessageDialog } from './MessageDialog'

async function show() {
  const content = await getContent()
  const root = createRoot(document.getElementById('root')!)
  if (content.kind === 'message') root.render(<MessageDialog {...content.options} />)
}

void show()
