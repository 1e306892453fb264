import type { Area } from '../../core/area'
import { danmuOf, danmuOps } from './ops'

export const danmu: Area = { ops: danmuOps, hello: ({ lesson }) => ({ danmu: danmuOf(lesson).enabled }) }
