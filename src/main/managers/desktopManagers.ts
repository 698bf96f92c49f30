/*
 * Continues the recipe of the secrets and settings with the desktop side: hotkeys, windows, store,
 * model catalogues, clipboard, tray and notices. Each step receives the parts made before it, so a
 * step can move up only as far as the last part it uses. Where two parts need each other, the
 * later one is set on the earlier one afterwards, or reached through a function that runs later.
 * What has to be ended or wiped is handed to running together with the way to do it.
 */
import { rmSync } from "node:fs";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { GpuDetection } from "#helpers/app/gpuDetection.ts";
import { CatalogueSync } from "#helpers/catalogue/catalogueSync.ts";
import { CloudModelCatalog } from "#helpers/catalogue/cloudModelCatalog.ts";
import { LocalModelCatalog } from "#helpers/catalogue/localModelCatalog.ts";
import { MachineProfiler } from "#helpers/catalogue/machineProfiler.ts";
import { ModelContext } from "#helpers/catalogue/modelContext.ts";
import { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import { PressedPlace } from "#helpers/insertion/pressedPlace.ts";
import { pushDictationTarget, selectMicrophone } from "#helpers/ipc/app/settingFanoutHandlers.ts";
import { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import { createGoogleCalendarTokenStore } from "#helpers/store/calendar/googleCalendarTokenStore.ts";
import { DatabaseManager, databaseFile } from "#helpers/store/databaseManager.ts";
import { mendRunningStore } from "#helpers/store/rescue/askForRescue.ts";
import { removeDamaged } from "#helpers/store/rescue/rescueStore.ts";
import { createBroadcasting } from "#helpers/windows/broadcast.ts";
import { installAppMenu } from "#helpers/windows/menus/appMenu.ts";
import { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import { WindowManager } from "#helpers/windows/windowManager.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { appManagers } from "./appManagers.ts";

/** Hotkeys, windows, tray and notices, and the store with its catalogue of models, which they show. */
export const desktopManagers = appManagers
	.add("hotkeyManager", (made, { shell, running }) =>
		running.own(new HotkeyManager({ ...shell, ...made }), {
			stopServer: ["hotkeys", (hotkeys) => hotkeys.unregisterAll()], // some desktops keep them otherwise
		}),
	)
	.add("runningRecordings", (_, { shell }) => new RunningRecordings(shell.windows))
	.add(
		"windowManager",
		({ hotkeyManager, runningRecordings }, { shell }) =>
			new WindowManager({
				shell,
				hotkeyManager,
				runningRecordings,
				// The window manager comes in as an argument, because it is still being
				// constructed here and is not yet among the made parts.
				installAppMenu: ({ windowManager }) => installAppMenu({ shell, windowManager }),
			}),
	)
	.add("broadcasting", (_, { shell }) => createBroadcasting(shell.windows))
	.add("databaseManager", ({ secretCrypto, windowManager }, { shell, running }) => {
		const file = databaseFile(shell.app.dataPath);
		const calendarTokens = createGoogleCalendarTokenStore(shell.app.dataPath, secretCrypto);
		// Names the store before it is declared. That works because the rescue runs after the
		// constructor has returned; calling it during construction would throw.
		const mend = () =>
			mendRunningStore(shell.dialogs, file, () => {
				// The rescue comes before the reload, so that the page reads the mended store. Its
				// result goes back to the one who asked.
				const rescued = store.rescue();
				windowManager.controlPanelWindow?.page.reload(); // it shows rows that may be gone
				return rescued;
			});
		const onDamage = () => inBackground(debugLogger, "Mending the store", mend);
		const store: DatabaseManager = new DatabaseManager({ file, log: debugLogger, calendarTokens, onDamage });
		// The wipe steps build on each other: the connection closes, the files go, and a new store
		// is opened for whatever still asks for one.
		return running.own(store, {
			wipe: {
				"DB close": (store) => store.db?.close(),
				"DB file": () => {
					// SQLite keeps its write-ahead log and shared memory in files with these
					// endings beside the database. A log left behind would lie next to the new
					// database. With force, a file that is not there is no error.
					for (const ending of ["", "-wal", "-shm"]) rmSync(file + ending, { force: true });
					removeDamaged(file);
				},
				"DB open": (store) => store.initDatabase(),
			},
		});
	})
	.add("localModelCatalog", (made) => new LocalModelCatalog(made.databaseManager, debugLogger))
	.add("cloudModelCatalog", (made) => new CloudModelCatalog(made.databaseManager, debugLogger))
	.add("gpus", (_, { shell }) => new GpuDetection(shell.app))
	.add("machineProfiler", ({ gpus }) => new MachineProfiler({ gpus, log: debugLogger }))
	.add("modelContext", (made) => new ModelContext(made))
	.add("catalogueSync", (made) => new CatalogueSync({ ...made, ...made.broadcasting, log: debugLogger }))
	.add("clipboardManager", (_, { shell }) => new ClipboardManager({ shell, app: shell.app }))
	.add("pressedPlace", ({ clipboardManager, windowManager }) => {
		const place = new PressedPlace(clipboardManager, windowManager);
		// The window manager was made earlier and the place needs it, so the link back can only be
		// set now.
		windowManager.pressedPlace = place;
		return place;
	})
	.add("trayManager", (made, { shell }) => {
		// The setting handlers expect the tray among the other parts. This copy holds what has
		// been made so far; parts added after the tray are not in it.
		const hub = {
			...shell,
			...made,
			// A getter, because the tray does not exist yet: a plain property would read the
			// constant before its declaration and throw. By the time a menu item is chosen, it is
			// there.
			get trayManager() {
				return tray;
			},
		};
		const tray: TrayManager = new TrayManager({
			shell,
			...made,
			selectDictationNote: (noteId) => pushDictationTarget(hub, noteId),
			selectMicrophone: (choice) => selectMicrophone(hub, choice),
		});
		// Asked anew at each call, so the answer follows the tray's present state.
		made.windowManager.hasTrayIcon = () => tray.hasIcon();
		return tray;
	})
	.add("appNotifier", (made, { shell }) => new AppNotifier({ ...shell, ...made }));
