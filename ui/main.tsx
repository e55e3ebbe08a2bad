import { createRoot } from 'react-dom/client'
import './styles.css'

createRoot(document.getElementById('root')!).render(<main className="p-6 text-text">Zerquill</main>)
