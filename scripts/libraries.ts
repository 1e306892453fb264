/** What libraries need beside the bundles. It is copied into the build, and so into installers and updates. */
import { cpSync, existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

/** Files and folders of a package, by the package's name. */
type PackageFiles = Record<string, string[]>

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

export const packageFolder = (name: string): string => join(root, 'node_modules', name)

/** What pages load by name at run time. `libraryUrl` in src/renderer/common gives the address. */
export const runtimeFiles: PackageFiles = {
  '@vladmandic/face-api': [
    'model/tiny_face_detector_model-weights_manifest.json',
    'model/tiny_face_detector_model.bin',
  ],
  // The landscape model, for processors with SIMD, which every supported Chromium has.
  '@mediapipe/selfie_segmentation': [
    'selfie_segmentation.js',
    'selfie_segmentation.binarypb',
    'selfie_segmentation_landscape.tflite',
    'selfie_segmentation_solution_simd_wasm_bin.data',
    'selfie_segmentation_solution_simd_wasm_bin.js',
    'selfie_segmentation_solution_simd_wasm_bin.wasm',
  ],
  mathjax: [
    ...['core.js', 'loader.js', 'startup.js', 'ui/safe.js'],
    ...['input/tex.js', 'input/tex', 'output/chtml.js'],
  ],
  '@mathjax/mathjax-newcm-font': ['chtml.js', 'chtml'],
  '@mathjax/mathjax-mhchem-font-extension': ['chtml.js', 'chtml'],
  'pdfjs-dist': ['cmaps', 'iccs', 'standard_fonts', 'wasm'],
}

/** npm installs koffi's binary for this system only, as a package of its own. */
const koffiBinaries = readdirSync(packageFolder('@koromix')).map(name => [`@koromix/${name}`, ['.']])

/** Native modules of the main process, and the packages they require. They fail to load when bundled. */
export const nativeModules: PackageFiles = {
  koffi: [
    ...['package.json', 'LICENSE.txt', 'index.cjs', 'index.js', 'src/koffi/index.cjs', 'src/koffi/index.js'],
    ...['src/koffi/src/static.cjs', 'src/koffi/src/static.js'],
  ],
  ...Object.fromEntries(koffiBinaries),
  // libuiohook is under the LGPL, so its source is shipped with it, and the licence that the package leaves out.
  'uiohook-napi': ['package.json', 'LICENSE', 'dist/index.js', 'prebuilds', 'libuiohook'],
  'node-gyp-build': ['package.json', 'LICENSE', 'index.js', 'node-gyp-build.js'],
}

/** What is bundled into the main process. The build fails if one is missing here, so that each is credited. */
export const mainPackages = [
  ...[
    'builder-util-runtime',
    'dbus-native',
    'debug',
    'electron-log',
    'electron-updater',
    'fflate',
    'fs-extra',
    'graceful-fs',
  ],
  ...['image-size', 'js-yaml', 'jsonfile', 'lazy-val', 'lodash.escaperegexp', 'lodash.isequal', 'long'],
  ...['ms', 'pngjs', 'sax', 'semver', 'supports-color', 'undici', 'universalify', 'ws', 'x11'],
  ...['xml2js', 'xmlbuilder'],
]

export const libuiohookLicence = join(root, 'scripts/pack/libuiohook')

export function copyPackageFiles(packages: PackageFiles, target: string): void {
  // With a filter Node copies in JavaScript. On Windows its native copy fails in folders with a Chinese name.
  const options = { recursive: true, filter: () => true }
  for (const [name, paths] of Object.entries(packages)) {
    for (const path of paths) cpSync(join(packageFolder(name), path), join(target, name, path), options)
  }
  if (packages['uiohook-napi']) cpSync(libuiohookLicence, join(target, 'uiohook-napi/libuiohook'), options)
}

/** Copies the files into a subfolder of the bundle's output. */
export const copyPlugin = (packages: PackageFiles, subfolder: string): Plugin => ({
  name: 'copy-package-files',
  writeBundle: ({ dir }) => copyPackageFiles(packages, join(dir!, subfolder)),
})

/**
 * The folder with what only others can supply for a system, as a list that is empty if there is none. Its content
 * is installed beside the program, where updates of the program leave it alone.
 */
export function suppliedFiles(): string[] {
  const folder = `supplied/${process.platform}-${process.arch}`
  return existsSync(join(root, folder)) ? [folder] : []
}
