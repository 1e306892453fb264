import { deployment } from '@/shared/deployment'
import { Menu, type MenuItemConstructorOptions } from '@/shell'
import { openInBrowser } from './pages'

const separator = { type: 'separator' } as const

/** On macOS the menu also gives text fields their copy and paste; Windows has none. */
const macMenu: MenuItemConstructorOptions[] = [
  {
    label: 'Lumora',
    role: 'appMenu',
    submenu: [
      { label: '关于', role: 'about' },
      separator,
      { label: '服务', role: 'services' },
      separator,
      { label: '隐藏Lumora', role: 'hide' },
      { label: '隐藏其他', role: 'hideOthers' },
      { label: '全部显示', role: 'unhide' },
      separator,
      { label: '退出Lumora', role: 'quit' },
    ],
  },
  {
    label: '编辑',
    submenu: [
      { label: '撤销', role: 'undo', accelerator: 'CmdOrCtrl+Z' },
      { label: '重做', role: 'redo', accelerator: 'Shift+CmdOrCtrl+Z' },
      separator,
      { label: '剪切', role: 'cut', accelerator: 'CmdOrCtrl+X' },
      { label: '复制', role: 'copy', accelerator: 'CmdOrCtrl+C' },
      { label: '粘贴', role: 'paste', accelerator: 'CmdOrCtrl+V' },
      { label: '全选', role: 'selectAll', accelerator: 'CmdOrCtrl+A' },
    ],
  },
  { label: '文件', role: 'fileMenu', submenu: [{ label: '关闭', role: 'close' }] },
  {
    label: '窗口',
    role: 'windowMenu',
    submenu: [
      { label: '最小化', role: 'minimize' },
      { label: '缩放', role: 'zoom' },
      separator,
      { label: '前置全部窗口', role: 'front' },
    ],
  },
  {
    label: '帮助',
    role: 'help',
    submenu: deployment.helpCentre
      ? [{ label: '帮助中心', click: () => void openInBrowser(deployment.helpCentre) }]
      : [],
  },
]

export const initMenu = () => Menu.setApplicationMenu(Menu.buildFromTemplate(macMenu))
