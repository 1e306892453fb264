/** The live engine's errors, by the engine's own names. */
export default {
  VARIZADA_ERROR_DEFAULT: '请确认网路正常后，重新开启直播',
  VARIZADA_INITERROR_TITLE: '无法开启直播',
  VARIZADA_LIVINGERROR_TITLE: '直播遇到异常',
  VARIZADA_NETWORK_TITLE: '直播设置启动失败',
  VARIZADA_NETWORK_INFO: '网络连接失败，请确认网络正常后，重新开启直播',
  VARIZADA_INITERROR_UPDATING: '正在升级，请等待升级完毕后再试。',
  VARIZADA_INITERROR_CREATEDATADIRFAILED: '创建数据目录失败，重试无效请扫码联系Lumora客服',
  VARIZADA_INITERROR_INITCONFIGFAILED: '初始化配置失败，重试无效请扫码联系Lumora客服。',
  VARIZADA_INITERROR_INITAUDIOFAILED:
    '初始化音频设备失败，请确认声卡驱动是否正确安装或者升级声卡驱动后再试。',
  VARIZADA_INITERROR_INITVIDEOFAILED: '初始化视频设备失败，请升级显卡驱动后再试。',
  VARIZADA_BUSINESSERROR_CLIENTINTERNALERROR:
    '服务器遇到问题，请结束Lumora授课后重新开启。重试无效请扫码联系Lumora客服。',
  VARIZADA_LIVINGERROR_PUSHERROR: '网络状态不佳，请确保网络通畅后重试',
  VARIZADA_LIVINGERROR_PREPAREERROR: '请重试，如果一直无法启动直播设置，请将问题反馈给我们',
}
