/** The part of the package `x11` that we use. It brings no declarations of its own. */
declare module "x11" {
	export interface XError extends Error {
		/** The protocol's code: 3 Bad window, 10 Bad access … Missing when the connection itself failed. */
		error?: number;
	}
	/** True says that an error has been dealt with. Requests without an answer report success with null. */
	export type Done<T> = (error: XError | null | undefined, value: T) => true;
	export type Rectangle = [x: number, y: number, width: number, height: number];

	// Keys, buttons and motion share one layout in the protocol, so for a button event `keycode`
	// holds the button's number. `rootx` and `rooty` count from the root window's corner, `x` and
	// `y` from that of the window `wid`.
	interface PointerEvent {
		keycode: number;
		time: number;
		wid: number;
		rootx: number;
		rooty: number;
		x: number;
		y: number;
		/** Modifiers and buttons as they were before the event. */
		buttons: number;
		rawData: Buffer;
	}
	// A check of `name` narrows the union to the fields of that event. `SelectionNotify` alone
	// stands for two shapes, which need a second check, of `window` or `requestor`.
	export type XEvent =
		| ({ name: "KeyPress" | "KeyRelease" | "ButtonPress" | "ButtonRelease" | "MotionNotify" } & PointerEvent)
		| ({ name: "EnterNotify" | "LeaveNotify"; mode: number } & Omit<PointerEvent, "keycode">)
		| { name: "FocusIn" | "FocusOut"; wid: number; mode: number; detail: number }
		| { name: "Expose"; wid: number; count: number }
		| {
				name: "CreateNotify";
				parent: number;
				wid: number;
				width: number;
				height: number;
				overrideRedirect: boolean;
		  }
		| { name: "DestroyNotify" | "MapNotify" | "UnmapNotify"; event: number; wid: number }
		| {
				name: "ConfigureNotify";
				wid: number;
				wid1: number;
				x: number;
				y: number;
				width: number;
				height: number;
				rawData: Buffer;
		  }
		| { name: "PropertyNotify"; wid: number; atom: number; time: number; state: number }
		| { name: "ClientMessage"; wid: number; message_type: number; data: number[] }
		| { name: "SelectionClear"; owner: number; selection: number; time: number }
		| {
				/**
				 * The owner answers by writing the data to `property` on the requestor's window
				 * and then sending it a `SelectionNotify`. Without that event the requestor goes
				 * on waiting.
				 */
				name: "SelectionRequest";
				owner: number;
				requestor: number;
				selection: number;
				target: number;
				property: number;
				time: number;
		  }
		| {
				/**
				 * The answer to `ConvertSelection`. A `property` of 0 means that the owner refused
				 * or that there is none.
				 */
				name: "SelectionNotify";
				requestor: number;
				selection: number;
				target: number;
				property: number;
				window?: never;
		  }
		/** Of the extension: another program has taken the selection. */
		| { name: "SelectionNotify"; requestor?: never; property?: never; window: number; selection: number }
		| { name: "ShapeNotify"; window: number; kind: number }
		| { name: "MappingNotify" }
		| { name: "RRScreenChangeNotify" }
		| { name: "XIRawMotion" }
		| { name: "XIRawKeyPress" | "XIRawKeyRelease" | "XIRawButtonPress"; detail: number; time: number };

	export interface WindowAttributes {
		backgroundPixel?: number;
		borderPixel?: number;
		bitGravity?: number;
		overrideRedirect?: 0 | 1;
		/**
		 * Replaces all that this client had selected on the window, so a change must repeat the
		 * bits that are to stay. Other clients' masks are untouched.
		 */
		eventMask?: number;
		colormap?: number;
	}
	// Fields left out keep their value. `sibling` is valid only together with `stackMode`; alone
	// it is a protocol error.
	export interface WindowConfiguration {
		x?: number;
		y?: number;
		width?: number;
		height?: number;
		sibling?: number;
		stackMode?: number;
	}
	export interface PointerState {
		/** Right below the window that was asked about. */
		child: number;
		rootX: number;
		rootY: number;
		keyMask: number;
	}
	export interface Property {
		/**
		 * A property that doesn't exist is no error: type and format are then 0 and the data is
		 * empty.
		 */
		type: number;
		format: number;
		/**
		 * Above 0 when the read was too short. A 100-byte property read with a length of 10, which
		 * is 40 bytes, leaves 60 for another read at offset 10.
		 */
		bytesAfter: number;
		data: Buffer;
	}

	export interface XClient {
		on(event: "event", listener: (event: XEvent) => void): void;
		on(event: "error", listener: (error: XError) => void): void;
		on(event: "end", listener: () => void): void;
		atoms: Record<string, number>;
		atom_names: Record<number, string>;
		/**
		 * Ids are chosen on the client's side, so a window can be created and used in further
		 * requests without waiting for an answer.
		 */
		AllocID(): number;
		ReleaseID(id: number): void;
		terminate(): void;
		/**
		 * The name decides the type of what `done` receives: "randr" gives `Extensions["randr"]`.
		 */
		require<E extends keyof Extensions>(
			name: E,
			done: (error: Error | null | undefined, extension: Extensions[E]) => void,
		): void;
		sync(done: (error: Error | null) => void): void;

		/**
		 * Zero for depth, class and visual takes each from the parent, while a width or height of
		 * 0 is a protocol error. The window stays invisible until `MapWindow`.
		 */
		CreateWindow(
			id: number,
			parent: number,
			x: number,
			y: number,
			width: number,
			height: number,
			borderWidth: number,
			depth: number,
			windowClass: number,
			visual: number,
			attributes: WindowAttributes,
		): void;
		ChangeWindowAttributes(window: number, attributes: WindowAttributes): void;
		DestroyWindow(window: number): void;
		ReparentWindow(window: number, parent: number, x: number, y: number): void;
		MapWindow(window: number): void;
		UnmapWindow(window: number): void;
		RaiseWindow(window: number): void;
		ConfigureWindow(window: number, configuration: WindowConfiguration): void;
		/**
		 * `revertTo` says where the focus goes when the window vanishes: 0 nowhere, 1 to the
		 * window under the pointer, 2 to the parent. A window that isn't viewable can't take the
		 * focus, and the request fails.
		 */
		SetInputFocus(window: number, revertTo: number): void;

		/**
		 * With `onlyIfExists` a name that nobody has interned gives 0 instead of a new atom.
		 */
		InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void;
		GetAtomName(atom: number, done: Done<string>): void;
		/**
		 * Mode 0 replaces, 1 puts before and 2 puts after what is there. `format` is the number of
		 * bits in each unit, which decides how the server swaps bytes for clients of another byte
		 * order.
		 */
		ChangeProperty(
			mode: number,
			window: number,
			property: number,
			type: number,
			format: 8 | 16 | 32,
			data: Buffer | number[],
		): void;
		DeleteProperty(window: number, property: number): void;
		/**
		 * Offset and length count in units of 4 bytes, and type 0 accepts whichever type is
		 * stored. With `remove` set the property goes only once it has been read to its end.
		 */
		GetProperty(
			remove: number,
			window: number,
			property: number,
			type: number,
			offset: number,
			length: number,
			done: Done<Property>,
		): void;
		SendClientMessage(
			destination: number,
			window: number,
			type: number,
			format: number,
			data: number[],
			eventMask?: number,
		): void;
		/**
		 * With an `eventMask` of 0 the event goes to the client that created the destination
		 * window, otherwise to those that selected one of the bits.
		 */
		SendEvent(destination: number, propagate: number, eventMask: number, event: object): void;

		SetSelectionOwner(window: number, selection: number, time: number): void;
		GetSelectionOwner(selection: number, done: Done<number>): void;
		ConvertSelection(
			requestor: number,
			selection: number,
			target: number,
			property: number,
			time: number,
		): void;

		QueryPointer(window: number, done: Done<PointerState>): void;
		/**
		 * A refused grab is no error: `done` gets a status, where 0 is success and 1 means that
		 * another client holds the keyboard.
		 */
		GrabKeyboard(
			window: number,
			ownerEvents: 0 | 1,
			time: number,
			pointerMode: number,
			keyboardMode: number,
			done: Done<number>,
		): void;
		QueryTree(window: number, done: Done<{ parent: number; children: number[] }>): void;
		GetGeometry(window: number, done: Done<{ width: number; height: number }>): void;
		TranslateCoordinates(
			from: number,
			to: number,
			x: number,
			y: number,
			done: Done<{ destX: number; destY: number }>,
		): void;
		/**
		 * One list of keysyms for each keycode from `first` on. The range must stay within
		 * `min_keycode` and `max_keycode`: for 8 to 255 the largest count is 248.
		 */
		GetKeyboardMapping(first: number, count: number, done: Done<number[][]>): void;
		GetModifierMapping(done: Done<number[][]>): void;
		/** One bit for each key that is down. */
		QueryKeymap(done: Done<Buffer>): void;
		/**
		 * Modifiers match exactly, so the same key with Caps Lock or Num Lock on needs a grab of
		 * its own. A combination that another client has grabbed fails with code 10.
		 */
		GrabKey(
			window: number,
			ownerEvents: number,
			modifiers: number,
			key: number,
			pointerMode: number,
			keyboardMode: number,
			done: Done<unknown>,
		): void;
		UngrabKey(window: number, key: number, modifiers: number): void;
		/** `time`: 0 for now. */
		UngrabKeyboard(time: number): void;
		/** `autoRepeatMode`: 0 for never, 2 for what is usual with the key. */
		ChangeKeyboardControl(values: { key: number; autoRepeatMode: 0 | 2 }): void;

		/**
		 * A window whose visual differs from its parent's needs a colormap made for that visual,
		 * or its creation fails.
		 */
		CreateColormap(id: number, window: number, visual: number, alloc: number): void;
		FreeColormap(id: number): void;
		CreateGC(id: number, drawable: number, values: { graphicsExposures?: number }): void;
		FreeGC(id: number): void;
		CreatePixmap(id: number, drawable: number, depth: number, width: number, height: number): void;
		FreePixmap(id: number): void;
		PutImage(
			format: number,
			drawable: number,
			gc: number,
			width: number,
			height: number,
			x: number,
			y: number,
			leftPad: number,
			depth: number,
			data: Buffer,
		): void;
		/**
		 * Both drawables must have the same depth, or the server answers with an error.
		 */
		CopyArea(
			from: number,
			to: number,
			gc: number,
			fromX: number,
			fromY: number,
			toX: number,
			toY: number,
			width: number,
			height: number,
		): void;
	}

	export interface Extensions {
		/**
		 * Kind 0 is the outline, 1 the clip and 2 the input region. Setting an empty list of
		 * rectangles for input lets clicks through to what lies below.
		 */
		shape: {
			SelectInput(window: number, isWanted: 0 | 1): void;
			Rectangles(op: number, kind: number, window: number, x: number, y: number, rects: Rectangle[]): void;
			Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: number): void;
		};
		res: {
			QueryClientIds(specs: { client: number; mask: number }[], done: Done<{ value: number[] }[]>): void;
		};
		fixes: {
			SelectSelectionInput(window: number, selection: number, eventMask: number): void;
		};
		randr: {
			SelectInput(window: number, mask: number): void;
			GetScreenResourcesCurrent(window: number, done: Done<{ crtcs: number[]; outputs: number[] }>): void;
			/**
			 * A disabled one has a size of 0 and no outputs, so it is no monitor.
			 */
			GetCrtcInfo(
				crtc: number,
				time: number,
				done: Done<{ x: number; y: number; width: number; height: number; output: number[] }>,
			): void;
			GetOutputPrimary(window: number, done: Done<number>): void;
		};
		/** Knows nothing but its own version until it was told ours. */
		xinput: {
			XIQueryVersion(major: number, minor: number, done: Done<unknown>): void;
			/** Replaces what was selected for the device. */
			XISelectEvents(window: number, events: { deviceId: number; mask: number }): void;
		};
	}

	export interface XDisplay {
		client: XClient;
		/** The bits of an id that a client chooses; the others tell the clients apart. */
		resource_mask: number;
		min_keycode: number;
		max_keycode: number;
		screen: {
			root: number;
			pixel_width: number;
			pixel_height: number;
			/** Visuals by depth and id; class 4 is TrueColor. */
			depths: Record<number, Record<string, { class: number }>>;
		}[];
	}
	const x11: {
		createClient(
			options: { display?: string; shm?: boolean },
			done: (error: Error | undefined, display: XDisplay) => void,
		): XClient;
	};
	export default x11;
}
