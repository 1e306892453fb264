import antDesign from './licences/ant-design.txt?raw'
import fluent from './licences/fluent.txt?raw'

/** The icons' sources, for the credits page. */
export const iconCredits = [
  {
    name: 'Fluent UI System Icons',
    author: 'Microsoft',
    url: 'https://github.com/microsoft/fluentui-system-icons',
    licence: 'MIT',
    text: fluent,
  },
  {
    name: 'Fluent Emoji',
    author: 'Microsoft',
    url: 'https://github.com/microsoft/fluentui-emoji',
    licence: 'MIT',
    text: fluent,
  },
  {
    name: 'Ant Design Icons',
    author: 'Ant UED',
    url: 'https://github.com/ant-design/ant-design-icons',
    licence: 'MIT',
    text: antDesign,
  },
]
