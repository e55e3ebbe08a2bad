import { startApplication } from '@/ui/shell/app'
import './styles.css'

startApplication()
