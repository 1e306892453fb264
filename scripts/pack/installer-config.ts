import { feedAddress } from '../../src/main/updates/feed'
import { deployment } from '../../src/shared/deployment'
import { packageManifest, programFiles } from '../../src/shared/manifest'
import { platformProfile } from '../../src/shared/platform'
import { suppliedFiles } from '../libraries'

const { appId, maker } = deployment
const { name, buildVersion, protocol, schemes, releaseName, releaseNotes } = packageManifest
const buildNumber = buildVersion.split('.').at(-1)

/**
 * electron-builder's configuration for installers and update feeds. The certificate and its password come from
 * the environment: CSC_LINK and CSC_KEY_PASSWORD.
 */
export const installerConfig = (output: string) => ({
  appId,
  extraMetadata: { author: { name: maker.name } },
  productName: name,
  buildVersion,
  copyright: maker.copyright,
  directories: { output },
  // A plain folder, because updates replace it.
  asar: false,
  files: [
    ...programFiles.map(file => (/\.\w+$/.test(file) ? file : `${file}/**`)),
    '!**/*.map',
    '!node_modules',
  ],
  extraResources: [
    { from: 'scripts/pack/restore', to: 'default_app.asar' },
    // The native modules. `files` skips every folder called node_modules.
    { from: 'out/main/node_modules', to: 'app/out/main/node_modules' },
    ...suppliedFiles().map(from => ({ from, to: '.' })),
  ],
  npmRebuild: false,
  // The fuses for asar archives stay off, since the program is a folder.
  electronFuses: {
    enableCookieEncryption: true,
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    grantFileProtocolExtraPrivileges: false,
  },
  protocols: [{ name: protocol, schemes }],
  releaseInfo: { releaseName, releaseNotes },
  publish: { provider: 'generic', url: feedAddress(platformProfile(), process.arch), channel: 'latest' },

  win: {
    target: [{ target: 'nsis', arch: ['x64'] }],
    artifactName: `${name}_\${version}.${buildNumber}.\${ext}`,
    icon: 'static/logo.ico',
    verifyUpdateCodeSignature: true,
    signtoolOptions: {
      signingHashAlgorithms: ['sha256'],
      // The updater only calls the client's check of a new installer if this is set.
      publisherName: maker.name,
      certificateSubjectName: maker.certificateSubject || undefined,
      timeStampServer: maker.timestampServers[0],
      rfc3161TimeStampServer: maker.timestampServers[1],
    },
  },
  nsis: {
    guid: 'lumoapp',
    oneClick: true,
    perMachine: true,
    allowElevation: true,
    language: '2052',
    installerLanguages: ['zh_CN'],
    createDesktopShortcut: true,
    createStartMenuShortcut: true,
    shortcutName: name,
    uninstallDisplayName: name,
    deleteAppDataOnUninstall: true,
    runAfterFinish: false,
    include: 'scripts/pack/installer.nsh',
  },

  mac: {
    target: ['dmg', 'zip'].map(target => ({ target, arch: [process.arch] })),
    artifactName: `${name}5.0_\${version}-\${arch}.${buildNumber}.\${ext}`,
    icon: 'static/logo.icns',
    forceCodeSigning: true,
    // Each would be signed and time-stamped by itself. As part of the bundle they are sealed all the same.
    signIgnore: ['/Contents/Resources/app/out/renderer/'],
    hardenedRuntime: true,
    notarize: true,
    entitlements: 'scripts/pack/entitlements.plist',
    entitlementsInherit: 'scripts/pack/entitlements.plist',
    extraResources: [{ from: 'scripts/pack/display-names', to: '.' }],
    extendInfo: {
      CFBundleDisplayName: name,
      LSHasLocalizedDisplayName: true,
      // An old version is signed too, and the version that the feed names is not.
      ElectronSquirrelPreventDowngrades: true,
      NSMicrophoneUsageDescription: '请允许本程序访问您的麦克风',
      NSCameraUsageDescription: '请允许本程序访问您的摄像头',
      // Without these texts the system refuses both: the computer's sound in a live, and messages to PowerPoint.
      NSAudioCaptureUsageDescription: '请允许本程序录制电脑的声音',
      NSAppleEventsUsageDescription: '请允许本程序控制PowerPoint，并用Finder更新PowerPoint插件',
      NSAppDataUsageDescription: '请允许本程序读取PowerPoint导出的幻灯片图片',
      NSDocumentsFolderUsageDescription: '请允许本程序在“文稿”文件夹中保存日志',
      NSDesktopFolderUsageDescription: '请允许本程序在桌面保存录制的视频',
    },
  },
  dmg: {
    title: name,
    iconSize: 128,
    contents: [
      { x: 130, y: 150 },
      { x: 410, y: 150, type: 'link', path: '/Applications' },
    ],
  },
})
