import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import { readdirSync } from 'node:fs'
import ts from 'typescript-eslint'

// Each folder and what it may import of our own code. A folder always sees itself; whatever is not
// listed here is refused, so a new folder has to be placed before it can be used.
const reach = {
  shared: [],
  shell: ['shared'],
  store: ['shared'],
  main: ['shared', 'shell', 'store'],
  preload: ['shared'],
  'renderer/common': ['shared', 'store'],
  'renderer/ui': ['shared', 'store', 'renderer/common'],
}
const folders = Object.keys(reach)
const pages = readdirSync('src/renderer', { withFileTypes: true })
  .filter(entry => entry.isDirectory() && !['common', 'ui'].includes(entry.name))
  .map(entry => `renderer/${entry.name}`)
for (const page of pages) reach[page] = ['shared', 'store', 'renderer/common', 'renderer/ui']

const borders = Object.entries(reach).map(([folder, allowed]) => {
  const forbidden = [...folders, ...pages].filter(other => other !== folder && !allowed.includes(other))
  return {
    files: [`src/${folder}/**/*.{ts,vue}`],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: forbidden.flatMap(other => [`@/${other}`, `@/${other}/**`]),
              message: `src/${folder} may import only: ${allowed.join(', ') || 'nothing of ours'}.`,
            },
            { regex: '^\\.\\./\\.\\./(?!package\\.json)', message: 'Reach other folders by @/…' },
          ],
        },
      ],
    },
  }
})

// The stand-in service shares records and constants with the client and nothing else.
borders.push({
  files: ['service/**/*.{ts,vue}'],
  rules: {
    'no-restricted-imports': [
      'error',
      { patterns: [{ regex: '^@/(?!shared/)', message: 'service may import only: shared.' }] },
    ],
  },
})

export default ts.config(
  { ignores: ['out', '.cache', 'static', 'node_modules'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    languageOptions: { parserOptions: { parser: ts.parser, extraFileExtensions: ['.vue'] } },
    rules: {
      'no-undef': 'off', // TypeScript knows better
      'no-console': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  ...borders,
  prettier,
)
