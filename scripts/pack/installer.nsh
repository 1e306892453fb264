; What the Windows installer and uninstaller do beside their usual steps. The client registers its links for the
; user who starts it; the installer does so for all users, and the uninstaller removes both.

!macro registerLink SCHEME
  WriteRegStr HKLM "Software\Classes\${SCHEME}" "" "URL:${SCHEME}"
  WriteRegStr HKLM "Software\Classes\${SCHEME}" "URL Protocol" ""
  WriteRegStr HKLM "Software\Classes\${SCHEME}\shell\open\command" "" '"$INSTDIR\${APP_EXECUTABLE_FILENAME}" "%1"'
!macroend

; HKCU is that of the administrator who has confirmed, so this goes through all signed-in users.
!macro unregisterLink SCHEME
  DeleteRegKey HKLM "Software\Classes\${SCHEME}"
  StrCpy $R0 0
  ${Do}
    EnumRegKey $R1 HKU "" $R0
    ${IfThen} $R1 == "" ${|} ${ExitDo} ${|}
    DeleteRegKey HKU "$R1\Software\Classes\${SCHEME}"
    IntOp $R0 $R0 + 1
  ${Loop}
!macroend

!macro customInstall
  !insertmacro registerLink "lumora"
  !insertmacro registerLink "lmr"
!macroend

!macro customUnInstall
  ${ifNot} ${isUpdated}
    !insertmacro unregisterLink "lumora"
    !insertmacro unregisterLink "lmr"
  ${endIf}
!macroend
