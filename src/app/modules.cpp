/*
 * Calls the registration functions of the modules one after another, without conditions and
 * without looking at results. Written out as one list, the calls have a fixed order, which
 * constructors of static objects in separate source files would not have. The registrations fill
 * tables that are read later, when a command is typed or an event arrives, so the whole list
 * should be done before either. A new module needs its header above and its call at a fitting
 * place below.
 */
#include "app/modules.h"

#include "app/shell/changes.h"
#include "app/shell/help.h"
#include "app/shell/modes.h"
#include "app/shell/preferences.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "bridge/lua/lua_command.h"
#include "bridge/lua/lua_hooks.h"
#include "bridge/peers/notify.h"
#include "bridge/peers/osc.h"
#include "bridge/peers/plugins.h"
#include "bridge/peers/procomp.h"
#include "bridge/peers/shared_memory.h"
#include "bridge/peers/small_commands.h"
#include "bridge/sound/midi.h"
#include "bridge/sound/sound.h"
#include "bridge/sound/sound_sources.h"
#include "bridge/sound/speech.h"
#include "command/language.h"
#include "construct/four_d/four_d_commands.h"
#include "construct/four_d/four_d_panel.h"
#include "construct/growth/dla.h"
#include "construct/growth/graph.h"
#include "construct/growth/lsystem.h"
#include "construct/growth/turtle.h"
#include "construct/links/braid.h"
#include "construct/links/cable.h"
#include "construct/links/chains.h"
#include "construct/links/circles.h"
#include "construct/links/constructors.h"
#include "construct/links/diagram.h"
#include "construct/links/lines.h"
#include "construct/links/lissajous.h"
#include "construct/links/lorenz.h"
#include "construct/links/random_links.h"
#include "construct/links/torus.h"
#include "construct/shaping/alignment.h"
#include "construct/shaping/bead_edits.h"
#include "construct/shaping/component_order.h"
#include "construct/shaping/coordinate_maps.h"
#include "construct/shaping/cutting.h"
#include "construct/shaping/duplicate.h"
#include "construct/shaping/fitting.h"
#include "construct/shaping/hausdorff.h"
#include "construct/shaping/joining.h"
#include "construct/shaping/mangle.h"
#include "construct/shaping/nbeads.h"
#include "construct/shaping/pots.h"
#include "construct/shaping/refine.h"
#include "construct/shaping/swirl.h"
#include "construct/shaping/transform.h"
#include "construct/shaping/warps.h"
#include "dynamics/invariants/alexander.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/invariants/metafont.h"
#include "dynamics/invariants/polyline_code.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/info.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/measures/linking.h"
#include "dynamics/measures/piercing.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/force_commands.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/masses.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/safety.h"
#include "dynamics/watch/diagnostics.h"
#include "dynamics/watch/field_lines.h"
#include "dynamics/watch/map_panel.h"
#include "dynamics/watch/plot.h"
#include "dynamics/watch/proximity_map.h"
#include "export/figures/postscript_options.h"
#include "export/images/animate.h"
#include "export/images/tiled_images.h"
#include "export/models/dxf.h"
#include "export/models/jvx.h"
#include "export/models/knot_path.h"
#include "export/models/nurbs.h"
#include "export/models/obj.h"
#include "export/models/povray.h"
#include "export/models/qmap.h"
#include "export/models/stl.h"
#include "export/models/surface_writers.h"
#include "export/models/wavefront.h"
#include "export/volumes/delaunay_layer.h"
#include "export/volumes/mrc.h"
#include "export/volumes/voxels.h"
#include "knotio/collections/catalogue.h"
#include "knotio/collections/catalogue_repair.h"
#include "knotio/collections/deform.h"
#include "knotio/collections/history.h"
#include "knotio/collections/movie.h"
#include "knotio/collections/sequence.h"
#include "knotio/collections/workbench.h"
#include "knotio/collections/zoo.h"
#include "knotio/collections/zoo_grid.h"
#include "knotio/files/anim_file.h"
#include "knotio/files/knot_names.h"
#include "knotio/files/news_command.h"
#include "knotio/files/osave.h"
#include "knotio/files/read_knot.h"
#include "knotio/files/write_knot.h"
#include "knotio/objects/internal_files.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/undo.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/lattice_panel.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/commands/snapping.h"
#include "models/celtic/celtic_command.h"
#include "models/celtic/celtic_panel.h"
#include "models/celtic/celtic_section.h"
#include "models/celtic/celtic_view.h"
#include "models/dna/base_pairs.h"
#include "models/dna/dna_files.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_panel.h"
#include "models/dna/dna_view.h"
#include "models/dna/entangling.h"
#include "models/dna/ldna_command.h"
#include "models/dna/worms.h"
#include "panel/editing/edit_keys.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/edit_tools.h"
#include "panel/editing/select_command.h"
#include "panel/editing/select_overlay.h"
#include "panel/editing/sketch_mode.h"
#include "panel/pages/braids_panel.h"
#include "panel/pages/catalogue_panel.h"
#include "panel/pages/command_buttons.h"
#include "panel/pages/computations_page.h"
#include "panel/pages/constructions_page.h"
#include "panel/pages/dynamics_page.h"
#include "panel/pages/edit_page.h"
#include "panel/pages/export_page.h"
#include "panel/pages/lorenz_page.h"
#include "panel/pages/main_panel.h"
#include "panel/pages/panel_command.h"
#include "panel/pages/panel_overlay.h"
#include "panel/pages/panel_pages.h"
#include "panel/pages/sketch_page.h"
#include "panel/pages/surface_page.h"
#include "panel/pages/tab_command.h"
#include "panel/text/txt_command.h"
#include "panel/text/txt_drawing.h"
#include "panel/text/txt_xing_labels.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/colour.h"
#include "render/appearance/colour_cycle.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/lights.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"
#include "render/camera/trackball.h"
#include "render/draw/beads.h"
#include "render/draw/breakup.h"
#include "render/draw/cross_sections.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/radius_functions.h"
#include "render/draw/surface_modes.h"
#include "render/draw/textures.h"
#include "render/draw/trough.h"
#include "render/draw/tube_mesh.h"
#include "render/effects/accumulation.h"
#include "render/effects/orbs.h"
#include "render/effects/shaders.h"
#include "render/effects/small_commands.h"
#include "render/effects/star_catalogue.h"
#include "render/images/image_output.h"
#include "render/images/image_readers.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/backdrop.h"
#include "render/specials/background_image.h"
#include "render/specials/clip_plane.h"
#include "render/specials/coloured_beads.h"
#include "render/specials/fog.h"
#include "render/specials/labels.h"
#include "render/specials/marker_layers.h"
#include "render/specials/markers.h"
#include "render/specials/readouts.h"
#include "render/specials/scene_files.h"
#include "render/specials/scene_strings.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/specials/utility_sphere.h"
#include "render/view/blink.h"
#include "render/view/camera_panel.h"
#include "render/view/draw_params.h"
#include "render/view/flight.h"
#include "render/view/link_zoom.h"
#include "render/view/portals.h"
#include "render/view/projection.h"
#include "render/view/stereo.h"
#include "render/view/view_stack.h"
#include "render/view/viewport_objects.h"
#include "scenery/objects/blocks.h"
#include "scenery/objects/groups.h"
#include "scenery/objects/rotors.h"
#include "scenery/objects/scenery.h"
#include "scenery/objects/scenery_command.h"
#include "scenery/objects/scenery_drawing.h"
#include "scenery/shows/bsplines.h"
#include "scenery/shows/colour_palette.h"
#include "scenery/shows/direction_art.h"
#include "scenery/shows/exhibit.h"
#include "scenery/shows/fun.h"
#include "scenery/shows/particles.h"
#include "scenery/shows/wave_fronts.h"
#include "scenery/trials/test_command.h"
#include "tangle/calculator/calculator_panel.h"
#include "tangle/calculator/calculator_view.h"
#include "tangle/calculator/commands.h"
#include "tangle/holders/holder_command.h"
#include "tangle/holders/holder_drawing.h"
#include "tangle/holders/holder_picking.h"
#include "tangle/holders/holders.h"
#include "tangle/holders/placed_tangles.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/ravelix_panel.h"
#include "tangle/ravelix/ravelix_zoo.h"
#include "tangle/ravelix/reaction_tree.h"
#include "tangle/ravelix/solution_display.h"

namespace vortikal {

// The order matters: hooks of one step run in the order of their registration.
void register_all_modules() {
  // The language
  register_core_commands();
  // The list is meant to be run once. Functions given to on_mouse, on_motion or on_key are added
  // and not replaced, so a second run would enter them twice, and one that declines an event would
  // be asked about it again.
  register_language_commands();

  // The shell
  register_program_commands();
  // The headings only help the reader; no work is done between the groups. Moving a call within
  // its group can change the order of hooks just as moving it to another group can.
  register_timer_commands();
  register_change_watch();
  register_key_commands();
  // Only stores the name, the function and the check that goes with it; no window is opened or
  // moved. The command looks at program.graphics each time it runs, so it can be registered for a
  // run without graphics too.
  register_layout_command();
  register_help_command();
  register_preference_commands();

  // Drawing the link
  register_draw_commands();
  // The place in this list is the second key of the order, the step is the first. A hook for an
  // early step runs before one for a later step even if it is registered at the very end; only
  // between equal steps does the earlier call win.
  register_surface_modes();
  register_breakup();
  register_radius_functions();
  register_draw_knot();
  register_translucent_surfaces();
  register_beads();
  register_draw_params();
  register_display_functions();
  register_trough();
  register_cross_sections();
  register_tube_mesh();

  // Colours, lights and the camera
  register_colours();
  // A module may offer a colour scheme while it registers: add_colour_scheme_menu_entry only
  // stores the entry as long as the menus aren't built, and init_menus picks it up.
  register_component_colours();
  register_materials();
  register_render_state_commands();
  register_lighting_commands();
  register_view_commands();
  register_trackball();
  register_rotation_commands();
  register_image_commands();

  // What is drawn beside the link
  register_specials_commands();
  // For hooks that draw in the same step, an earlier call means drawn earlier. In OpenGL that
  // shows wherever drawings are blended or the depth test is off, as the later one then lies on
  // top. Check the picture after moving a line here.
  register_special_options();
  register_image_readers();
  register_backdrop();
  register_background_image();
  register_axes_and_grid();
  register_labels();
  register_markers();
  register_utility_sphere();
  register_readouts();
  register_clip_plane();
  register_scene_strings();
  register_projection();
  register_blinking();
  register_view_stack();
  register_link_zoom();
  register_colour_cycle();
  register_marker_layers();
  register_coloured_beads();
  register_fog();
  register_extras_commands();
  register_block_commands();

  // Effects
  register_stereo_commands();
  // A module that needs another's registration while it makes its own must stand below it. One
  // that needs it only when a command runs may stand anywhere, because the list is complete by
  // then.
  register_textures();
  register_shader_commands();
  register_orbs();
  register_accbuff_commands();
  register_flight();
  register_camera_panel();
  register_portals();
  register_viewport_objects();
  register_star_catalogue();
  register_small_commands();

  // Relaxation
  register_mass_commands();
  // An exception that left one of these functions would end the list at that point, and the
  // modules below it would stay unregistered.
  register_forces();
  register_forces_commands();
  register_relax_commands();
  register_safety_commands();
  register_diagnostic_commands();
  register_map_commands();
  register_map_panel();
  register_plot_commands();
  register_field_commands();

  // Measures
  register_crossing_commands();
  register_knot_code_commands();
  register_linking_commands();
  register_crossing_measure_commands();
  register_geometry_commands();
  register_energy_commands();
  register_stats_commands();
  register_data_commands();
  register_info_commands();
  register_name_commands();

  // Invariants
  register_alexander_commands();
  register_homfly_command();
  register_identify_commands();
  register_polyline_code_command();
  register_metafont_command();

  // Files and collections
  register_link_sections();
  // What is registered by a key is found by that key, wherever its call stands. Order counts for
  // tables that are walked from the beginning, like the takers of events or the window names of
  // the layout command, where the first match is used.
  register_load();
  register_save();
  register_osave();
  register_undo();
  register_internal_files();
  register_duplicate();
  register_refine();
  register_history();
  register_catalogue_commands();
  register_cat_commands();
  register_sequence_command();
  register_zoo_commands();
  register_zoo_grid();
  register_movie_commands();
  register_anim_command();
  register_workbench_commands();
  register_news_command();

  // Constructions
  register_torus_commands();
  register_lissajous_commands();
  register_lorenz_command();
  register_circle_commands();
  register_line_commands();
  register_chain_commands();
  register_order_commands();
  register_joining_command();
  register_pot_command();
  register_cutting_commands();
  register_nbeads_command();
  register_deform_command();
  register_transform_commands();
  register_hausdorff_command();
  register_bead_edit_commands();
  register_constructor_commands();
  register_warp_command();
  register_braid_command();
  register_random_commands();
  register_coordinate_map_command();
  register_swirl_commands();
  register_fitting_command();
  register_alignment_command();
  register_mangle_commands();
  register_diagram_command();
  register_cable_commands();
  register_turtle_commands();
  register_lsystem_command();
  register_dla_command();
  register_4d_commands();
  register_4d_panel();
  register_graph_commands();

  // Lattice knots
  register_clk_commands();
  register_lattice_commands();
  register_eqclass_commands();
  register_lattice_site_display();
  register_lattice_marks();
  register_shown_knot();
  register_lattice_panel();

  // Texts in the view
  register_txt_commands();
  register_txt_drawing();
  register_txt_xing_labels();

  // Tangles
  register_tangle_holders();
  register_placed_tangles();
  register_tangle_commands();
  register_tholder_commands();
  // If this module and the editing modules below take mouse events at the same step, this one is
  // asked first, and a click it takes doesn't reach them. Moving it below register_edit_mode would
  // turn that round.
  register_holder_picking();
  register_holder_drawing();
  register_calculator_view();
  register_calculator_panel();
  register_solution_display();
  register_reaction_tree();
  register_fraction_lists();
  register_ravelix_commands();
  register_ravelix_zoo();
  register_ravelix_panel();

  // Celtic knots and DNA
  register_celtic_section();
  register_celtic_commands();
  register_celtic_view();
  register_celtic_panel();
  register_worms();
  register_base_pairs();
  register_dna_loops();
  register_dna_files();
  register_dna_view();
  register_dna_panel();
  register_ldna_commands();
  register_entangling_commands();

  // Scenery and shows
  register_scenery();
  register_scenery_drawing();
  register_scenery_commands();
  register_group_commands();
  register_rotor_commands();
  register_test_commands();
  register_wavefront_commands();
  register_spline_commands();
  register_particle_commands();
  register_ascii_commands();
  register_exhibit_commands();
  register_fun_command();
  register_colour_palette();

  // The control panel and the mouse
  register_panel_window();
  // For events the order is a priority and not just a sequence: the first taker that returns true
  // keeps the event. Of two modules here that want the same click at the same step, the one that
  // should have it must be registered first.
  register_panel_commands();
  register_command_buttons();
  register_main_panel();
  register_dynamics_page();
  register_computations_page();
  register_surface_page();
  register_constructions_page();
  register_braids_panel();
  register_export_page();
  // For interaction modes it is the other way round: register_interaction_mode overwrites, so of
  // two records with the same number the later call stays. Modes therefore need numbers of their
  // own.
  register_sketch_mode();
  register_sketch_page();
  register_lorenz_page();
  register_tab_commands();
  register_panel_overlay();
  register_script_pages();
  register_catalogue_panel();
  register_edit_commands();
  // set_interaction_mode refuses a number other than kViewing that has no record yet, so modes
  // must be registered before a command or script tries to enter them.
  register_edit_mode();
  register_edit_tools();
  // Functions added with on_key get no key in a mode that has a keyboard function of its own,
  // whatever their place in this list.
  register_edit_keys();
  register_edit_page();
  register_select_commands();
  register_selection_overlay();

  // Exporters
  register_postscript_commands();
  // A command that should be known from the start needs its call in this list; including the
  // header alone registers nothing here.
  register_obj_export_commands();
  register_stl_export();
  register_wavefront_export();
  register_dxf_export();
  register_surface_export_commands();
  register_jvx_export();
  register_nurbs_commands();
  register_povray_export();
  register_knot_path_export();
  register_voxel_commands();
  register_mrc_commands();
  register_animate_command();
  register_qmap_commands();
  register_tiled_images();
  register_delaunay_commands();

  // Lua, sound and other programs
  register_lua_commands();
  // Standing this late, a hook registered here runs after those that the modules above registered
  // for the same step.
  register_lua_hooks();
  register_misc_commands();
  register_sound_commands();
  register_say_commands();
  register_osc_commands();
  register_notify_commands();
  register_play_commands();
  // The plug-ins themselves have no line here. They are loaded by command while the program runs,
  // and one like star.cpp makes its function known through the name callback that its init
  // receives.
  register_plugin_commands();
  register_procomp_commands();
  register_oal_commands();
  // From here on the tables are filled, and lines that use commands from the groups above can be
  // run.
  register_shared_memory_command();
}

}  // namespace vortikal
